import { VeltoConstants } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** A sign-in without a network tells the application's name only: the device knows the rest from an earlier one. */
export async function findApplicationGroup(): Promise<void> {
  const { applicationGroup, conApplNm } = VeltoConstants;
  if (applicationGroup) return;
  VeltoStorage.addGlobalKey('applGrpDetails');
  const groups = JSON.parse((await VeltoStorage.getItem('applGrpDetails')) || '{}') as Record<string, string>;
  const [description = conApplNm, group = conApplNm] = groups[conApplNm]?.replaceAll('"', '').split('~') ?? [];
  Object.assign(VeltoConstants, { applicationGroup: group, applicationDescription: description });
}

/** Says which application the menu belongs to. */
export function applicationLabel(): Widget {
  const { applicationGroup, applicationDescription } = VeltoConstants;
  const picture = h('img', {
    src: `${getHostUrl()}/tarvex/images/nebulor/${encodeURIComponent(applicationGroup)}.png`,
    alt: '',
    onerror: () => (picture.style.visibility = 'hidden'),
  });
  const text = h('span', { id: 'pathHtmlPanel' }, h('b', {}, applicationGroup), h('span', {}, applicationDescription));
  return new Widget(h('div', { class: 'menu-path' }, picture, text));
}
