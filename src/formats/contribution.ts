/*
 * Links the names of field formats to the code that draws them. Registering stores only a loader,
 * and the module behind it is imported when that loader runs, so formats that no field uses are
 * not fetched. Apart from that, each sign-in puts the format functions on the window for page
 * scripts.
 */
import { exportToWindow, messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { registerFormat } from '../widgets/index.ts';

/** Puts the formats on the window, for pages of the suite that draw fields themselves. */
async function exportFormats(): Promise<void> {
  try {
    exportToWindow((await import('./page/index.ts')).formatFunctions);
  } catch (error) {
    writeLog(`Page scripts lack the formats: ${messageOf(error)}`);
  }
}

/** Registers the formats. Each draws the fields whose layout has one of its names. */
export function contribute(): void {
  // Signing out does nothing here, so the functions stay on the window. A later sign-in exports
  // them again without a new download, because a module is evaluated once.
  VeltoGlobal.getInstance().events.on('sessionChanged', (isSignedIn) => isSignedIn && void exportFormats());

  registerFormat(['[yesno]', '[onoff]'], async () => {
    const { Toggle } = await import('./toggle/index.ts');
    return (field) => new Toggle(field);
  });
  registerFormat(['textwithclass'], async () => {
    const { TagInput } = await import('./tags/index.ts');
    return (field) => new TagInput(field);
  });
  registerFormat(['healthrecord'], async () => {
    const { HealthRecord } = await import('./health/index.ts');
    return (field) => new HealthRecord(field);
  });
  // This comes from the same module as the health record, so whichever of the two is needed second
  // finds it loaded.
  registerFormat(['prescription', 'prescription_data'], async () => {
    const { Prescription } = await import('./health/index.ts');
    return (field) => new Prescription(field);
  });
  registerFormat(['location'], async () => {
    const { LocationField } = await import('./location/index.ts');
    return (field) => new LocationField(field);
  });
  registerFormat(['[place]'], async () => {
    const { PlaceField } = await import('./places/index.ts');
    return (field) => new PlaceField(field);
  });
  // Unlike its neighbours, this loader does not build the function that makes the widget:
  // loadRouteMap() supplies it.
  registerFormat(['bipolarMap', 'bipolar'], async () => {
    const { loadRouteMap } = await import('./route/index.ts');
    return loadRouteMap();
  });
  registerFormat(['WHMap'], async () => {
    const { WarehouseField } = await import('./warehouse/index.ts');
    return () => new WarehouseField();
  });
}
