import { perSession, VeltoConstants } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import { lastSignIn } from '../../storage/index.ts';

export interface ApplicationGroup {
  group: string;
  description: string;
}

/** A sign-in without a network tells the application's name only: the device knows the rest from an earlier one. */
async function findGroup(): Promise<ApplicationGroup> {
  const { applicationGroup, applicationDescription, conApplNm } = VeltoConstants;
  if (applicationGroup) return { group: applicationGroup, description: applicationDescription };
  const groups = await lastSignIn.applicationGroups.readJson<Record<string, string>>({});
  const [description = conApplNm, group = conApplNm] = groups[conApplNm]?.replaceAll('"', '').split('~') ?? [];
  return { group, description };
}

export const findApplicationGroup = perSession(findGroup);

/** Says which application the menu belongs to. */
export function applicationLabel({ group, description }: ApplicationGroup): Widget {
  const picture = h('img', {
    src: suiteAddress(`images/nebulor/${encodeURIComponent(group)}.png`),
    alt: '',
    onerror: () => (picture.style.visibility = 'hidden'),
  });
  const text = h('span', { id: 'pathHtmlPanel' }, h('b', {}, group), h('span', {}, description));
  return new Widget(h('div', { class: 'menu-path' }, picture, text));
}
