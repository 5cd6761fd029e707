import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { mdiRefresh, mdiUpload } from '@mdi/js';
import { pageStore } from '../../../base/index.ts';
import { lookupSearch, matchingItems, type PluginConfig } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { keyOf, nameOf, type LookupRow } from '../../core/lookup-rows.ts';
import { MessageComponent } from '../../core/message.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { QVClearInputComponent } from '../../kit/texts.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { SearchMenuService, type SearchObject } from './search-menu-service.ts';
import { HomePagePopupPanelComponent } from './search-panel.ts';
import { openUploadStatus } from './upload-status.ts';

/** The look-up that lists the objects. */
const objectList = 'OBJ_NAME__SCOPE';
const defaultThemeColor = '#7bc6ff';

/** Whether a value is a name. Openers write "null" or "undefined" for a missing one. */
const isName = (text: unknown): text is string =>
  typeof text === 'string' && !['', 'null', 'undefined'].includes(text.trim());

/** Lists the objects that the user may search, then shows the search panel of the chosen one. */
@Component({
  selector: 'app-search-menu',
  imports: [HomePagePopupPanelComponent, IconComponent, MessageComponent, QVClearInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './search-menu.css',
  templateUrl: './search-menu.html',
})
export class AppSearchMenuComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly icons = { refresh: mdiRefresh, uploads: mdiUpload };
  protected readonly keyOf = keyOf;
  protected readonly nameOf = nameOf;
  private readonly service = inject(SearchMenuService);
  /** True while the list of objects shows, and not the search panel. */
  protected readonly popHelpDisp = signal(true);
  /** True when the opener has named the object. Then Back leads to the opener, and not to the list. */
  private callFromJsp = false;
  protected readonly objNameInput = signal('');
  protected readonly objDetails = signal<SearchObject | null>(null);
  protected readonly opening = new Attempt();
  private readonly pophelpDataSource = signal<readonly LookupRow[]>([]);
  protected readonly fieldValue = signal('');
  protected readonly listing = new Attempt();
  protected readonly objects = computed(() => {
    return matchingItems(this.pophelpDataSource(), this.fieldValue(), ({ id }) => id);
  });
  protected readonly emptyNote = computed(() =>
    this.objects().length || this.listing.isRunning() || this.listing.failure() ? '' : 'There is no such object.',
  );

  ngOnInit(): void {
    const { style } = document.documentElement;
    const stored = pageStore().getItem('themeColor');
    // The app's own pages have their colour already.
    if (!style.getPropertyValue('--themeColor'))
      style.setProperty('--themeColor', isName(stored) ? stored : defaultThemeColor);
    const { objName, APPL_DATE_FORMAT } = compDataOf(this.pluginMetadata()) as Record<string, unknown>;
    if (isName(APPL_DATE_FORMAT)) this.service.setApplDateFormatFromJsp(APPL_DATE_FORMAT);
    this.callFromJsp = isName(objName);
    if (isName(objName)) void this.getObjectXmlDetails(objName);
    else void this.loadObjects();
  }

  /** Goes from the search panel back to the list of objects. */
  goBack(): boolean {
    if (this.popHelpDisp() || this.callFromJsp) return false;
    this.popHelpDisp.set(true);
    return true;
  }

  protected async loadObjects(refresh = false): Promise<void> {
    const parameters = lookupSearch({ OBJ_NAME: '', FIELD_NAME: objectList }, '');
    await this.listing.run(async () => {
      const rows = await this.service.getPophelpData(parameters, objectList, refresh, '');
      if (rows.length) this.pophelpDataSource.set(rows);
    });
  }

  /** Lets the user choose another object from within the search panel. */
  protected async setPopUpParameters(): Promise<void> {
    const chosen = [this.objNameInput()];
    const answer = await openLookup({ object: '', field: objectList, title: 'Object', chosen });
    const [objName] = answer?.keys ?? [];
    if (objName) await this.getObjectXmlDetails(objName);
  }

  /** Shows the search panel of an object. Values that were entered there for the same object stay. */
  protected async getObjectXmlDetails(objName: string): Promise<void> {
    this.objNameInput.set(objName);
    this.popHelpDisp.set(false);
    if (this.objDetails()?.objName !== objName) this.objDetails.set(null);
    await this.opening.load(
      () => this.service.findObject(objName),
      (details) => this.objDetails.set(details),
    );
  }

  protected getbckGrounJobData(): void {
    openUploadStatus();
  }
}
