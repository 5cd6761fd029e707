import { h, Widget } from '../../kit/index.ts';

/** The page that shows while a process runs on the server. The user can leave it meanwhile. */
export class RunningPage extends Widget {
  constructor(title: string, leave: () => void) {
    super(
      h(
        'section',
        { class: 'running-page', role: 'status' },
        h('div', { class: 'loading-effect' }),
        h('h2', {}, `${title} is running`),
        h('p', {}, 'This may take a while. You will be told as soon as it is done.'),
        h('button', { type: 'button', onclick: leave }, 'Keep working'),
      ),
    );
  }
}
