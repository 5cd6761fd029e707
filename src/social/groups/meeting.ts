/*
 * Lets a member of a group start a meeting, schedule one or see those planned. An invitation is a
 * popup whose entries are kept as a draft on every input, under the group's id and the kind of
 * start, and the draft goes away when the invitation is dropped or has been sent. Times are held
 * as the texts of the input boxes and become dates only for reckoning and sending. The end is a
 * time without a day, so the length of the meeting decides whether it falls on the next day.
 */
import { formatDate, VeltoConstants, whileBusy } from '../../base/index.ts';
import { meetingServlet, type MeetingInfo } from '../../contract/index.ts';
import { h, VeltoPopupPanel } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { defineDrafts, loadDrafts } from '../../offline/index.ts';
import { EntryPopup, offerOptions } from '../../widgets/index.ts';
import { sendChange, cachedList, listOf } from '../data/ask.ts';
import { newReference } from '../data/discussion.ts';
import { askMembers } from '../data/groups.ts';

const hour = 3_600_000;
/** Longest meeting. An end before the beginning is taken as after midnight, unless the meeting would last longer. */
const maxDuration = 12 * hour;
/**
 * The form that a datetime-local box takes and gives, as in "2027-01-04T20:00", in local time.
 */
const inputValue = (date: Date) => formatDate(date, "yyyy-MM-dd'T'HH:mm");

interface Draft {
  description: string;
  start: string;
  end: string;
  /** Reference of the invitation. One that is sent again replaces the first. */
  reference: string;
}
/** Drafts of invitations, by their group and by whether the meeting starts at once. */
const drafts = defineDrafts<Draft>('MEETINGS');

/** Removes "AM" or "PM" behind a time of 24 hours, which the suite's form of dates has. */
const plainTime = (text: string) => text.replace(/ [AP]M$/i, '');

/**
 * Joins the day's first ten characters with the time: "2027-01-04" and "20:30" give half past
 * eight in the evening of that day, in local time.
 */
const timeOn = (day: Date, time: string) => new Date(`${inputValue(day).slice(0, 10)}T${time}`);
/** Milliseconds from a meeting's beginning to the time of its end, which may lie on the next day. */
const lengthOf = (begin: Date, endTime: string) =>
  (timeOn(begin, endTime).getTime() - begin.getTime() + 24 * hour) % (24 * hour);

/** A popup that invites the members of a group to a meeting, at once or later. */
class MeetingPopup extends EntryPopup {
  private readonly description = h('input', { type: 'text', autocomplete: 'off', dir: 'auto' });
  private readonly start = h('input', { type: 'datetime-local', required: true });
  private readonly end = h('input', { type: 'time', required: true });
  private readonly fault = h('p', { class: 'write-fault', role: 'alert' });
  private readonly subject: string;
  private readonly reference: string;
  private isSending = false;

  constructor(
    private readonly groupId: string,
    private readonly startsNow: boolean,
  ) {
    super(startsNow ? 'Start Now' : 'Schedule for later', 'Invite');
    this.element.classList.add('meeting-popup');
    const begin = new Date();
    // Two hours on, at the full hour: at 14:25 it proposes 16:00. Late in the evening this rolls
    // over to the next day.
    if (!startsNow) begin.setHours(begin.getHours() + 2, 0, 0, 0);
    this.subject = `${groupId} ${startsNow ? 'now' : 'later'}`;
    const draft = drafts().get(this.subject);
    this.guardEntries(Boolean(draft));
    // The draft's reference is used again, so that an invitation resumed later still counts as the
    // same one.
    this.reference = draft?.reference ?? newReference();
    this.description.value = draft?.description ?? '';
    // A meeting that starts now keeps its length, because its old end may have passed.
    const length = startsNow && draft?.end ? lengthOf(new Date(draft.start), draft.end) : hour;
    // Without an earlier length the meeting lasts an hour. A draft from 20:00 to 20:30 that is
    // opened at 10:00 gives 30 minutes, so the end becomes 10:30.
    const endTime = formatDate(new Date(begin.getTime() + length), 'HH:mm');
    // Also filled when the meeting starts now and the box is not shown, because the draft needs a
    // start from which to reckon the length.
    this.start.value = (!startsNow && draft?.start) || inputValue(begin);
    this.end.value = (!startsNow && draft?.end) || endTime;
    this.element.addEventListener('input', () => this.keepDraft());
    const field = (label: string, box: HTMLElement) => h('label', { class: 'people-field' }, label, box);
    this.element.append(
      this.fault,
      field('What it is about', this.description),
      ...(startsNow ? [] : [field('Date and time', this.start)]),
      field('End', this.end),
    );
  }

  private keepDraft(): void {
    this.fault.textContent = '';
    const [description, start, end] = [this.description, this.start, this.end].map(({ value }) => value);
    drafts().set(this.subject, { description: description!, start: start!, end: end!, reference: this.reference });
  }

  /**
   * The draft must go too, or the next invitation of this kind would begin with the old entries
   * and reference.
   */
  protected override drop(): void {
    drafts().delete(this.subject);
    super.drop();
  }

  protected override submit(): boolean {
    // The sending goes on after this method has returned false. When it succeeds, invite drops the
    // popup itself.
    void this.invite();
    return false;
  }

  private async invite(): Promise<void> {
    // A second submit during the sending is ignored, so one press too many does not invite twice.
    if (this.isSending) return;
    this.isSending = true;
    this.fault.textContent = '';
    try {
      await whileBusy(() => this.send());
      this.drop();
    } catch (error) {
      // The popup and its draft stay after a failure, so the user can correct the entries and send
      // again.
      this.fault.textContent = failureText(error);
    } finally {
      this.isSending = false;
    }
  }

  private async send(): Promise<void> {
    const descr = this.description.value.trim();
    if (!descr) throw new Error('Please say what the meeting is about.');
    if (!this.start.value || !this.end.value) throw new Error('Please enter when it begins and ends.');
    // A meeting that starts now begins when it is sent, not when the popup was opened, which may
    // be minutes earlier.
    const begin = this.startsNow ? new Date() : new Date(this.start.value);
    if (!this.startsNow && begin.getTime() < Date.now()) throw new Error('This time has passed.');
    const end = timeOn(begin, this.end.value);
    const duration = lengthOf(begin, this.end.value);
    // From 23:00 to 01:00 is 2 hours and passes. From 15:00 to 14:00 would be 23 hours, more than
    // the 12 allowed, so it is refused as an end before the beginning. Equal times give 0 and are
    // refused too.
    if (!duration || duration > maxDuration) throw new Error('The end must be after the beginning.');
    const members = await askMembers(this.groupId);
    // The single letters are codes that the suite expects for every meeting.
    const info: MeetingInfo = {
      descr,
      meetingDate: formatDate(begin, 'dd/MM/yy HH:mm a'),
      sessionTime: 'A',
      security: 'P',
      sessionState: 'P',
      sessionType: 'M',
      metEndTime: formatDate(end, 'HH:mm a'),
      currentStatus: 'I',
      statusDate: formatDate(new Date(), 'dd/MM/yy'),
      participant: members.map(({ MEMBER_NAME: ptName, MEMBER_ID: ptId }) => ({ ptName, ptId, ptRole: 'I' })),
    };
    const parameters = { MEETING_INFO: JSON.stringify(info), GROUP_ID: this.groupId, randomStr: this.reference };
    // The function tells whether the meeting has already arrived, by its description and its start
    // to the minute. A list that failed to reload proves nothing, so that raises an error instead
    // of answering no.
    await sendChange('SESS_MEETING', parameters, async () => {
      const meetings = listMeetings(this.groupId);
      await meetings.reload();
      if (meetings.failure !== null) throw new Error(meetings.failure);
      return (await meetings.get()).some((other) => other.descr === descr && other.meetingDate === info.meetingDate);
    });
  }
}

/**
 * The group's id is part of the name of the cached list, which keeps the meetings of different
 * groups apart.
 */
function listMeetings(groupId: string) {
  const question = { action: 'meeting_list', Data: groupId, userId: VeltoConstants.userId };
  const read = ({ MEETINGS }: { MEETINGS?: MeetingInfo[] }) => listOf(MEETINGS);
  return cachedList(`MEETINGS_${groupId}`, meetingServlet, question, read);
}

async function showMeetings(groupId: string, anchor: Element): Promise<void> {
  const meetings = await whileBusy(() => listMeetings(groupId).get());
  // Times come as they were sent, such as "04/01/27 20:00 PM", and show as "04/01/27 20:00".
  const rows = meetings.map(({ descr, meetingDate, metEndTime }) =>
    h('li', {}, h('b', {}, descr), h('span', {}, `${plainTime(meetingDate)} – ${plainTime(metEndTime)}`)),
  );
  const popup = new VeltoPopupPanel();
  popup.setContent(h('ul', { class: 'meetings' }, ...(rows.length ? rows : [h('li', {}, 'No meeting is planned.')])));
  popup.showAt(anchor);
}

async function openInvitation(groupId: string, startsNow: boolean): Promise<void> {
  // The popup's constructor reads its draft without waiting, so the drafts have to be loaded by
  // then.
  await loadDrafts();
  new MeetingPopup(groupId, startsNow).show();
}

/** Offers the actions for a group's meetings. */
export function offerMeetings(groupId: string, anchor: Element): void {
  offerOptions(anchor, [
    { title: 'Start Now', run: () => openInvitation(groupId, true) },
    { title: 'Schedule for later', run: () => openInvitation(groupId, false) },
    { title: 'Planned meetings', run: () => showMeetings(groupId, anchor) },
  ]);
}
