import { perSession, VeltoConstants } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import { lastSignIn } from '../../storage/index.ts';

/** The group of an application, "CRM" for instance, and the application's description. */
export interface ApplicationGroup {
  group: string;
  description: string;
}

/** Finds the current application's group. After a sign-in without a network, an earlier sign-in has stored it. */
async function findGroup(): Promise<ApplicationGroup> {
  const { applicationGroup, applicationDescription, conApplNm } = VeltoConstants;
  if (applicationGroup) return { group: applicationGroup, description: applicationDescription };
  const groups = await lastSignIn.applicationGroups.readJson<Record<string, string>>({});
  // Stored as "description~group" for each application.
  const [description = conApplNm, group = conApplNm] = groups[conApplNm]?.replaceAll('"', '').split('~') ?? [];
  return { group, description };
}

export const findApplicationGroup = perSession(findGroup);

/** Shows which application the menu belongs to. */
export function applicationLabel({ group, description }: ApplicationGroup): Widget {
  const picture = h('img', {
    src: suiteAddress(`images/nebulor/${encodeURIComponent(group)}.png`),
    alt: '',
    onerror: () => (picture.style.visibility = 'hidden'),
  });
  const text = h('span', { id: 'pathHtmlPanel' }, h('b', {}, group), h('span', {}, description));
  return new Widget(h('div', { class: 'menu-path' }, picture, text));
}
