import { ChangeDetectionStrategy, Component, computed, effect, input, output, untracked } from '@angular/core';
import { mdiPlaylistPlus } from '@mdi/js';
import type { CardRow, DashboardLink, DashboardRow, PanelChart, PanelDefinition } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { rowsOf, textIn } from '../../engine/rows.ts';
import { QVCustomChartPanelComponent } from '../charts/chart-panel.ts';
import { updateImage } from '../model/composite-utils.ts';
import { initialsOf } from '../model/titles.ts';
import { CardFigureComponent } from './card-figure.ts';
import { templateOf } from './card-templates.ts';
import { CurrencyFormatPipe } from './currency-format.ts';
import { LeaderboardComponent } from './leaderboard.ts';

/** One card: a row as its template draws it, or several charts over all rows. */
@Component({
  selector: 'qv-custom-card',
  imports: [
    CardFigureComponent,
    CurrencyFormatPipe,
    IconComponent,
    LeaderboardComponent,
    PictureComponent,
    QVCustomChartPanelComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './card.html',
  styleUrl: './card.css',
})
export class QVCustomCardComponent {
  readonly card = input<CardRow>({});
  readonly template = input('default');
  /** True when a tap chooses the card. */
  readonly isSelection = input(false);
  /** The panel's definition and all its rows, for a card of charts. */
  readonly chartConfig = input<PanelDefinition>();
  readonly cards = input<DashboardRow[]>([]);
  readonly onSelect = output<CardRow>();
  readonly onPerformAction = output<DashboardLink>();

  protected readonly addTask = mdiPlaylistPlus;
  protected readonly cardTemplate = computed(() => templateOf(this.template()));
  /** The row with the addresses of its pictures. */
  protected readonly row = computed(() => updateImage({ ...this.card() }));
  protected readonly isLinked = computed(() => Boolean(textIn(this.card(), 'link_metadata')));
  protected readonly hasAction = computed(
    () => this.card().user_action === 'ADD_TASK' && this.cardTemplate().parts.includes('action'),
  );
  protected readonly title = computed(() => this.valueOf(this.card().title_column));
  protected readonly imageInitials = computed(() => initialsOf(this.title()));
  protected readonly entries = computed(() => rowsOf(this.card().data) as CardRow[]);
  protected readonly charts = computed((): PanelChart[] => [this.chartConfig()?.chartConfig ?? []].flat());

  constructor() {
    // A preselected card is chosen as soon as it shows, without a tap.
    let isNew = true;
    effect(() => {
      const { selected } = this.card();
      if (isNew && Number(selected) === 1) untracked(() => this.emitSelection());
      isNew = false;
    });
  }

  /** Chooses the card. With an action, it opens the form of a new task instead, if the row has such a button. */
  protected emitSelection(action?: string): void {
    const card = this.card();
    if (action === undefined) {
      if (this.isSelection()) this.onSelect.emit(card);
    } else if (card.user_action === 'ADD_TASK')
      // The same members as in a link of the metadata. This one opens the component "user-task" for the card.
      this.onPerformAction.emit({
        AutoInvoke: '',
        DisplayMode: '1',
        FormNo: '1',
        LineNo: '1',
        LinkForm: 'LINK',
        LinkTitle: 'Add task',
        LinkType: 'A',
        RecordSpecific: '1',
        TargetObject: 'user-task',
        linkId: '',
        feedData: card,
      });
  }

  protected readonly getThemeClass = computed(() => {
    const { image, alt_image, image_size = '', alt_image_size = '', theme_column } = this.row();
    const theme = `bg-${this.valueOf(theme_column) || 'default'}`;
    return [theme, image && image_size, alt_image && alt_image_size].filter(Boolean).join(' ').toLowerCase();
  });

  protected valueOf = (column?: string): string => (column ? textIn(this.card(), column) : '');
}
