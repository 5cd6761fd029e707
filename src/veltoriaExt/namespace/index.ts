import { messageOf } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { enums, JSException, MetadataValue, PluginMetadata } from '../metadata/index.ts';
import { exportVeltoPlugins } from './plugins.ts';
import { createMisc, file } from './ready-made.ts';
import { PopupPanel, Widget } from './widgets.ts';

/** Creates everything that a page uses of the module, as `window.veltopluginext`. */
export function createNamespace(name: string): void {
  const plugins: Record<string, unknown> = {};
  const namespace = {
    plugins,
    enums,
    metadata: { MetadataValue, PluginMetadata },
    gwtwidgets: { Widget, PopupPanel },
    misc: createMisc(),
    cordova: { file },
    JSException,
  };
  Object.assign(window, { [name]: namespace });
  try {
    exportVeltoPlugins(plugins);
  } catch (error) {
    const words = `Exception in VeltoPluginJSExport :: exportVeltoPlugins() : ${messageOf(error)}`;
    void VeltoAlertBox.getInstance().showAlert(words);
  }
}
