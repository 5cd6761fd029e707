/*
 * Shares a text and documents with users, groups and circles. Records, groups and page scripts
 * enter by different functions, but they end in the same popup, which differs only by the content
 * handed to it. The popup keeps its entries as a draft under that content, together with the
 * reference that is sent along, so a repeated attempt is recognisable as the same one. Its
 * constructor reads the drafts without waiting, which is why the asynchronous entry points load
 * them first. Submitting checks the entries, sends one request and drops popup and draft only when
 * that succeeds.
 */
import { formatDate, VeltoConstants, whileBusy } from '../../base/index.ts';
import { writeRecipients, type Entity } from '../../contract/index.ts';
import { h, Panel, type Widget } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { defineDrafts, loadDrafts } from '../../offline/index.ts';
import { findEntry, loadObjDetails, type RecordReference } from '../../objects/index.ts';
import { AttachmentsPlugin } from '../../plugins/attachments/index.ts';
import { isLocalId } from '../../plugins/core/index.ts';
import { RecordDocuments } from '../../plugins/documents/index.ts';
import type { DoneHandler, PageHandler, Plugin, PluginOptions } from '../../plugins/index.ts';
import { EntryPopup } from '../../widgets/index.ts';
import { sendChange } from '../data/ask.ts';
import { newReference } from '../data/discussion.ts';
import { PeoplePicker } from '../people/search.ts';
import './share.css';

interface SharedFile {
  id: string;
  name: string;
  docType: string;
}
/** Content that is shared: a text, documents, or both. */
interface ShareContent {
  text: string;
  files: SharedFile[];
  postId?: string;
  menu?: string;
  recipients?: Entity[];
  /** "DTL": the documents of a record; "UDC": those of the content library. */
  source?: 'UDC' | 'DTL';
}

const maxLength = 500;

interface Draft {
  text: string;
  people: Entity[];
  /** Reference of the text. If it is sent twice, the server still shares it once. */
  reference: string;
}
/** Drafts by what is shared, and with whom at first. */
const drafts = defineDrafts<Draft>('SHARES');

/** A popup that shares a text and documents with users, groups and circles. It closes when the server has them. */
class SharePopup extends EntryPopup {
  private readonly text = h('textarea', {
    class: 'descriptionTextArea',
    rows: 3,
    placeholder: 'Write a post',
    'aria-label': 'Write a post',
    dir: 'auto',
  });
  private readonly fault = h('p', { class: 'share-fault', role: 'alert' });
  private readonly people: PeoplePicker;
  private readonly subject: string;
  private readonly reference: string;
  private isSharing = false;

  constructor(private readonly shared: ShareContent) {
    super('Group List', 'Share');
    this.element.classList.add('people-editor', 'sharePopupPnl');
    // The whole content is the key, so the same record with another set of documents has a draft
    // of its own.
    this.subject = JSON.stringify(shared);
    const draft = drafts().get(this.subject);
    this.guardEntries(Boolean(draft));
    // A restored draft keeps its reference; a new one here would turn a retry after reopening into
    // a second share.
    this.reference = draft?.reference ?? newReference();
    // Only a missing draft falls back to the given text. A text that the user has emptied stays
    // empty.
    this.text.value = draft?.text ?? shared.text.trim();
    const page = this.add(new Panel(h('div', {}, this.fault, this.text)));
    if (shared.files.length) this.showFiles(page);
    const search = { title: 'Users, groups and circles', kinds: ['U', 'G', 'C'] as const, menu: shared.menu };
    this.people = page.add(new PeoplePicker(search, draft?.people ?? shared.recipients));
    this.element.append(h('div', { class: 'people-editor-pages' }, page.element));
    // Input events bubble up from the text and from the picker's field, so one listener covers
    // both.
    this.element.addEventListener('input', () => {
      this.fault.textContent = '';
      this.keepDraft();
    });
  }

  private keepDraft(): void {
    const { text, people, reference } = this;
    drafts().set(this.subject, { text: text.value, people: people.chosen, reference });
  }

  protected override drop(): void {
    drafts().delete(this.subject);
    super.drop();
  }

  private showFiles(page: Panel): void {
    const plugin = new AttachmentsPlugin();
    plugin.init({ CONTENTS: this.shared.files.map(({ id: ID, name: NAME }) => ({ ID, NAME })), VIEW_ONLY: true });
    page.add(plugin.getViewUI()).element.classList.add('share-files');
    this.onDispose(() => plugin.dispose());
  }

  /**
   * The result is not known yet, so this returns false; share() closes the popup through drop()
   * later.
   */
  protected override submit(): boolean {
    void this.share();
    return false;
  }

  /**
   * Failed checks and failed requests both end in the catch block, which leaves the popup and its
   * entries in place.
   */
  private async share(): Promise<void> {
    // The flag is set before the first await, so a second press during the request does nothing.
    if (this.isSharing) return;
    this.isSharing = true;
    this.fault.textContent = '';
    try {
      const message = this.text.value.trim();
      // A blank text is fine as long as there is at least one document.
      if (!message && !this.shared.files.length) throw new Error('Post can not be blank');
      // The trimmed text counts: 500 characters pass, 501 do not.
      if (message.length > maxLength) throw new Error(`Post size is above the limit ${maxLength} characters`);
      // A name that was typed but not picked would otherwise be left out without a word.
      this.people.throwIfUnpicked();
      if (!this.people.chosen.length) throw new Error('Please choose with whom you want to share this.');
      await whileBusy(() => sendChange('Share', this.parametersOf(message), 'unknown'), 'Sharing');
      this.drop();
    } catch (error) {
      this.fault.textContent = failureText(error);
    } finally {
      this.isSharing = false;
    }
  }

  /**
   * DocIds and docTypeAttach run in the same order and keep empty places: D1 of type pdf and D2
   * without a type give "D1,D2" and "pdf,".
   */
  private parametersOf(postData: string): Record<string, string | number> {
    const { files, postId = '', menu = '', source = 'DTL' } = this.shared;
    const { userName, employeeCode } = VeltoConstants;
    return {
      postData,
      groupSet: writeRecipients(this.people.chosen),
      postId,
      postOwnerName: userName,
      postOwner: employeeCode,
      postDate: formatDate(new Date(), VeltoConstants.applDateFormat),
      noOfAttachment: files.length,
      DocIds: files.map(({ id }) => id).join(','),
      DocDescription: '',
      fileNameList: `[${files.map(({ name }) => name).join(', ')}]`,
      docTypeAttach: files.map(({ docType }) => docType).join(','),
      attachments: this.reference,
      Menu: menu,
      SHARE_SOURCE: source,
    };
  }
}

/** The plugin by which page scripts and the component bundle share a post or documents. */
export class VeltoSharePlugin implements Plugin {
  private options: PluginOptions = {};
  private popup: SharePopup | null = null;

  /**
   * Options add up over several calls; a later value replaces an earlier one of the same name.
   */
  init(options: PluginOptions): void {
    this.options = { ...this.options, ...options };
  }

  getAddUI(): Widget {
    const { POST_DESCRIPTION, POST_DESCR, DOC_IDS = '', POST_ID, MY_SPACE, IS_CLM } = this.options;
    // Splitting an empty string gives one empty part, which the filter removes: "" gives no
    // documents, "L1,,L2" gives two.
    const ids = DOC_IDS.split(',').filter(Boolean);
    // CONTENTS wins over DOC_IDS. Where only ids are given, the id also serves as the name.
    const { CONTENTS = ids.map((ID) => ({ ID, NAME: ID })) } = this.options;
    const files = CONTENTS.map((entry) => {
      const { ID, NAME, DOCTYPEATTACH = '' } = entry as typeof entry & { DOCTYPEATTACH?: string };
      return { id: ID, name: NAME, docType: DOCTYPEATTACH };
    });
    this.popup = new SharePopup({
      text: POST_DESCRIPTION || String(POST_DESCR ?? ''),
      files,
      postId: POST_ID,
      menu: MY_SPACE,
      source: IS_CLM ? 'UDC' : 'DTL',
    });
    this.popup.show();
    return this.popup;
  }
  getEditUI(): Widget {
    return this.getAddUI();
  }
  getViewUI(): Widget {
    return this.getAddUI();
  }
  getData(): Widget {
    return this.getAddUI();
  }

  setOffline(): void {}
  addHandler(_handler: DoneHandler | PageHandler): void {}
  setPluginData(): void {}
  dispose(): void {
    this.popup?.dispose();
  }
}

export async function createSharePlugin(): Promise<VeltoSharePlugin> {
  await loadDrafts();
  return new VeltoSharePlugin();
}

/** Shares a saved record with its documents. */
export const shareRecord = (record: RecordReference): Promise<void> => whileBusy(() => openShare(record));

async function openShare({ objName, key }: RecordReference): Promise<void> {
  await loadDrafts();
  const { title } = await findEntry(objName);
  // Without a reference series there are no documents to look up, and only title and key are
  // shared.
  const { refSeries } = (await loadObjDetails(objName, { quiet: true })).object ?? {};
  const documents = refSeries
    ? new RecordDocuments({ OBJ_NAME: objName, REF_SERIES: refSeries, REF_ID: key, VIEW_ONLY: true })
    : null;
  await documents?.load();
  // The stored list may name documents that the record has no more.
  if (documents?.listFailure) throw documents.listFailure;
  // Documents that wait on this device could not be opened by others.
  const files = (documents?.shown ?? []).filter(({ id }) => !isLocalId(id));
  new SharePopup({ text: `${title} ${key}`, files }).show();
}

/** Opens the popup that shares documents in a group, for other parts of the app. */
export const shareInGroup = (group: Entity, files: SharedFile[]): void =>
  new SharePopup({ text: '', files, recipients: [group] }).show();
