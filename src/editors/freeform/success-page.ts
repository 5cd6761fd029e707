import { h, VeltoAlertBox } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import { NavigationGrid } from '../../widgets/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';
import type { Finished } from '../transaction/index.ts';

/** Shows the object's own page about a saved record. Objects with a `successMessage` have it instead of a summary. */
export async function showSuccessPage(screen: EditorScreen, { dataXml }: Finished): Promise<void> {
  const { objName, details } = screen.transaction;
  const name = 'successPage';
  const frame = h('iframe', { name, title: 'Saved', class: 'htmlViewFrameStyle successPage' });
  // What was saved travels in the body: it may be too long for an address, which also ends up in logs.
  const address = suiteAddress(`webqxt/jsp/success_${encodeURIComponent(objName)}.jsp`, { rndInt: Date.now() });
  const saved = h('input', { type: 'hidden', name: 'responseString', value: dataXml });
  const request = h('form', { method: 'post', action: address, target: name, hidden: true }, saved);
  const leave = () => screen.leave();
  // Slot 2 of the footer and the header is on the left.
  const footer = new NavigationGrid(3);
  footer.setWidget(
    h('button', { type: 'button', class: 'deselectButtonIcon prevButtonIcon icon-back', onclick: leave }, 'Back'),
    2,
  );
  screen.clear();
  screen.addToContent(frame);
  screen.addToContent(request);
  screen.setHeaderWidget(h('span'), 2);
  screen.setHeader(h('span'));
  screen.setFooter(footer);
  request.submit();
  await VeltoAlertBox.getInstance().showAlert(details.object!.successMessage);
}
