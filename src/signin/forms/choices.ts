import { VeltoConstants } from '../../base/index.ts';
import type { ApplicationEntry, SiteEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { askOnScreen, type SignInScreen } from './ask-on-screen.ts';
import { imageOr } from './step-screen.ts';

type Named = Pick<ApplicationEntry, 'name' | 'description'>;

/** The application's description, or its name with a note if there is none. */
export const descriptionOf = ({ name, description }: Named): string =>
  /^(null)?$/i.test(description) ? `${name}(No description available)` : description;

/** A tile to choose an application by. */
export function addPanel(description: string, name: string, onclick: () => void): HTMLElement {
  const folder = `${VeltoConstants.loginHostUrl}/tarvex/images/nebulor/`;
  const image = imageOr(`${folder}errMenuwht.png`, {
    class: 'menuImg favaAndOptionMenuImage',
    src: `${folder}${encodeURIComponent(name)}wht.png`,
  });
  const icon = h('div', { class: 'favaAndOptionMenuImg' }, image);
  icon.style.background = VeltoConstants.themeColor;
  const text = h('span', { class: 'mainfeedStyle', id: `MVLogin_${description}` }, description);
  return h('button', { class: 'applNamePanelLable', onclick }, icon, text);
}

export const chooseApplication = <A extends Named>(screen: SignInScreen, applications: A[]) =>
  askOnScreen<A>(screen, 'Velto Application', (answer) => {
    const tiles = applications.map((application) =>
      addPanel(descriptionOf(application), application.name, () => answer(application)),
    );
    return { content: h('div', { class: 'sign-in-choice' }, ...tiles) };
  });

export const chooseSite = (screen: SignInScreen, sites: SiteEntry[]) =>
  askOnScreen<SiteEntry>(screen, 'Velto Application', (answer) => {
    const rows = sites.map(({ code, description }, index) =>
      h(
        'label',
        { class: 'applNamePanelLable' },
        h('input', { type: 'radio', name: 'site', value: index, checked: index === 0 }),
        h('span', { class: 'mainfeedStyle' }, description),
        h('span', { class: 'subfeedStyle' }, code),
      ),
    );
    const legend = h('legend', { class: 'loginText' }, 'Connected to');
    const form = h('form', { id: 'site-choice' }, h('fieldset', { class: 'sign-in-choice' }, legend, ...rows));
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      answer(sites[Number(new FormData(form).get('site'))]!);
    });
    return {
      content: form,
      confirm: h('button', { form: form.id, class: 'doneButtonIcon icon-tick', title: 'Ok' }, 'Ok'),
    };
  });
