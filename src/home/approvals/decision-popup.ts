import { mdiCheck, mdiClose } from '@mdi/js';
import { whileBusy } from '../../base/index.ts';
import type { InboxEntry, SignKind } from '../../contract/index.ts';
import { DialogPopup, h, keepFingersOff } from '../../kit/index.ts';
import { defineDrafts, loadDrafts } from '../../offline/index.ts';
import { keyOf } from './inbox.ts';

/** Texts that the user enters when he approves or rejects an entry. */
export interface Decision {
  remarks: string;
  password: string;
}

/** The two decisions on an entry: S signs it, R rejects it. */
export const decisions: Record<SignKind, { name: string; pastTense: string; picture: string; style: string }> = {
  S: { name: 'Approve', pastTense: 'approved', picture: mdiCheck, style: 'doneButtonIcon icon-tick workflow-approve' },
  R: { name: 'Reject', pastTense: 'rejected', picture: mdiClose, style: 'deleteIcon icon-reject' },
};

/** Remarks of decisions that were not sent, by decision and entry. They are shown again, also after a new sign-in. */
const drafts = defineDrafts<string>('REMARKS');

/** Asks for the remarks of a decision, and for the password if the signature needs it. */
export class DecisionPopup extends DialogPopup {
  private readonly remarks = h('textarea', { id: 'workflow-remarks', rows: 3, maxlength: 250 });
  private readonly password = h('input', {
    id: 'workflow-password',
    type: 'password',
    autocomplete: 'current-password',
  });
  /** The heading has the focus at first, so that a phone's keyboard opens only when the user wants to write. */
  private readonly heading = h('h2', {
    class: 'aprRejHdrLbl',
    id: 'workflow-question',
    tabindex: -1,
    autofocus: true,
  });
  private readonly fault = h('p', { class: 'workflow-fault', role: 'alert' });
  private isSending = false;
  private isAccepted = false;

  /** `send` returns the reason if the server has refused the decision, or an empty text, which closes the popup. */
  constructor(
    private readonly entry: InboxEntry,
    kind: SignKind,
    private readonly send: (decision: Decision) => Promise<string>,
  ) {
    super({ style: 'apprvRejectPopupPnl', glass: 'apprvRejectPnlGlass' }, false);
    const { name } = decisions[kind];
    this.heading.textContent = `${name}?`;
    const reasons = entry.reasons[kind].map((reason) =>
      h('button', { type: 'button', class: 'chip', onclick: () => this.addReason(reason) }, reason),
    );
    const asksPassword = entry.needsPassword === 'Y';
    const form = h(
      'form',
      { class: 'wrkflwRmKmainPnl' },
      h('div', { class: 'wrkflwRmKlHdrPnl' }, this.heading),
      h(
        'div',
        { class: 'wrkflwRmKCntPnl' },
        h('p', {}, [entry.sender, entry.title].filter(Boolean).join(': ')),
        h('label', { for: 'workflow-remarks' }, 'Remarks'),
        this.remarks,
        h('div', { class: 'workflow-reasons' }, ...reasons),
        ...(asksPassword
          ? [h('label', { for: 'workflow-password' }, 'Your password, as your signature'), this.password]
          : []),
        this.fault,
      ),
      h(
        'div',
        { class: 'wrkflwRmKFtrPnl' },
        h('button', { type: 'button', class: 'aprRejCloseLbl', onclick: () => this.hide() }, 'Cancel'),
        h('button', { type: 'submit', class: `aprRejTypeLabel workflow-${kind}` }, name),
      ),
    );
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      void this.decide();
    });
    this.element.setAttribute('aria-labelledby', 'workflow-question');
    this.element.append(form);
    // The drafts are fetched now, because the popup may outlive the session of its user.
    const userDrafts = drafts();
    const draftKey = [kind, keyOf(entry)].join('\n');
    const keepDraft = () => {
      if (this.isAccepted || !this.remarks.value) userDrafts.delete(draftKey);
      else userDrafts.set(draftKey, this.remarks.value);
    };
    void loadDrafts().then(() => (this.remarks.value ||= userDrafts.get(draftKey) ?? ''));
    this.remarks.addEventListener('input', keepDraft);
    this.events.on('hide', () => {
      keepDraft();
      this.password.value = '';
    });
  }

  override show(): void {
    super.show();
    // The second tap of a double tap must not press a button here.
    keepFingersOff([...this.element.querySelectorAll('button')]);
  }

  /** Adds a suggested reason to the remarks. */
  private addReason(reason: string): void {
    const { value } = this.remarks;
    if (!value.includes(reason)) this.remarks.value = value.trim() ? `${value.trim()}. ${reason}` : reason;
  }

  private async decide(): Promise<void> {
    if (this.isSending) return;
    const password = this.password.value;
    if (this.entry.needsPassword === 'Y' && !password) {
      this.fault.textContent = 'Please enter your password.';
      return this.password.focus();
    }
    this.isSending = true;
    this.fault.textContent = '';
    const reason = await whileBusy(() => this.send({ remarks: this.remarks.value.trim(), password }));
    this.isSending = false;
    this.isAccepted = !reason;
    if (this.isAccepted) return this.hide();
    this.fault.textContent = reason;
    this.password.value = '';
    if (this.entry.needsPassword === 'Y') this.password.focus();
  }
}
