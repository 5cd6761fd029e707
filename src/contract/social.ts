import { escapeHtml, getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import { parseRecords } from './records.ts';

/**
 * People: groups, circles and what is discussed in them. Lists are JSON, changes travel in the body of a POST.
 *
 * `CollabGetGroupsServlet`
 * - without an action: `{ GROUPS: VeltoCollabDataWrapper[] }`, those that the user belongs to;
 * - `GET_GROUP_MEMBERS` with `GROUP_ID`: `{ MEMBERS: GroupMember[] }`. An invited user accepts by opening the group for
 *   the first time.
 *
 * `CollabGetGroupPostsServlet`, with `GROUP_ID`; for a user's own space that is his code, and `MENU` is "MySpace"
 * - `GET_POSTS_BETWEEN` (POST) with `FROM` (the first is 1) and `RANGE`: `{ POSTS: CollabPost[] }`, newest first;
 * - `GET_NEW_POSTS` with `LAST_POST_ID`: the newer posts, then that one and some older ones, which may have changed;
 * - `SAVE_POST` with `postData`, `groupIdCollab` and `attachmentList`, the reference id that its documents were
 *   uploaded under: `<Root><status>Success</status><post_id>P12</post_id></Root>`. The app does not need the id. A post
 *   that comes again under one reference, since the answer was lost, counts once: a corrected text replaces the first
 *   one;
 * - `DELETE_COLLAB_POST` with `POST_ID`, and `DOC_ID`, the last of its documents: "Success";
 * - `GET_COLLAB_CONTENTS_LIST`, without a group: `{ CONTENTS: CollabContent[] }`, presentations that the device keeps.
 *
 * `SocialComponentActionServlet`: comments, reactions and circles (see the types below), and `Share`, which sends a
 * text and documents to the recipients in `groupSet`. A share or comment that comes again under one reference
 * (`attachments`, `randomStr`) replaces the first one. `CREATE_GROUP` and `ADD_CIRCLE` with a known `randomStr` change
 * what they have made.
 *
 * A new post is pushed to all members of its group as `GROUP_POST` (see `writePostNews`). The page then asks for the
 * new posts.
 */
export const groupServlet = 'CollabGetGroupsServlet';
export const postServlet = 'CollabGetGroupPostsServlet';
export const socialServlet = 'SocialComponentActionServlet';

/** Members of these conversations that are numbers: see `parseRecords`. */
export const socialNumbers = [
  'addTimestamp',
  'attachmentCount',
  'CHG_DATE',
  'count',
  'date',
  'end',
  'RC',
  'RM',
  'start',
  'TS',
];

/** Object and series under which everything that hangs on posts, groups and circles is filed. */
export const postObject = { objName: 'colab_post_gwt', refSeries: 'COLPST' };

export type YesNo = 'Y' | 'N';

/** A group of the collaboration. */
export interface VeltoCollabDataWrapper {
  groupId: string;
  groupName: string;
  description: string;
  /** Document id of its picture. */
  imageDocId: string;
  /** User code, or employee code. */
  groupOwner: string;
  groupModerator: string;
  isAttachMandatory: YesNo;
  isAutoDownload: YesNo;
  /** People who may post: "A" everyone, "O" the owner, "M" the moderator. */
  postAllowTo: string;
  /** Whether those who are invited must accept first. */
  isApprove: YesNo;
  /** Users cannot post in a group that is "Inactive". */
  groupStatus: 'Active' | 'Inactive';
}

/** Users ("U"), groups ("G") and circles ("C"). */
export type EntityKind = 'U' | 'G' | 'C';
export interface Entity {
  name: string;
  id: string;
  kind: EntityKind;
}
export interface GroupMember {
  MEMBER_NAME: string;
  MEMBER_ID: string;
  MEMBER_TYPE: EntityKind;
  /** "A": has accepted. */
  RESP_FLAG: string;
}

/**
 * Users who have reacted to a post, by the id of the reaction: the answer to `GET_REACTIONS_DATA`. `REACTION`,
 * `Update_ReactionData` and `Delete_Reaction` set the user's own reaction and take it back. They answer in the same
 * way, or in a word.
 */
export type Reactions = Record<
  string,
  { count: number; usersList: { userName: string; userId: string; addTimestamp: number }[] }
>;

/**
 * A comment, or the answer to one. `GET_COMMENTS` gives those right under `REF_ID` from `START` to `END`, newest first;
 * `MAKE_COMMENT` takes one. The text travels with its markup characters as entities.
 */
export interface CommentInfoBean {
  /** Id of the post or comment that it answers. */
  PI: string;
  /** Its own id. */
  CI: string;
  /** Its text. */
  TX: string;
  /** Milliseconds since 1970. */
  TS: number;
  /** Code and name of its author. */
  OI: string;
  ON: string;
  /** Number of answers. */
  RC: number;
}
export interface CommentList {
  /** Number of further comments that the server has, beyond those in the answer. */
  RM?: number;
  CMTS: CommentInfoBean[];
}

export interface CollabPost {
  postId: string;
  groupId: string;
  message: string;
  owner: string;
  ownerName: string;
  /** Milliseconds since 1970. */
  date: number;
  attachmentCount: number;
  isDeleted: boolean;
  /** An answer may leave out reactions and comments, which have requests of their own. */
  reactions?: Reactions;
  comments?: CommentList;
}

export const writeCommentText = (text: string): string => escapeHtml(text).replaceAll('&#39;', "'");
const characters: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };
export const readCommentText = (text: string): string =>
  text.replace(/&(amp|lt|gt|quot|#39);/g, (_, name: string) => characters[name]!);

/** Writes the new comment, or the reason why there is none. */
export const writeComment = (answer: Partial<CommentInfoBean> | { EXCEPTION: string }): string =>
  xmlElement('Root', {}, { xml: xmlElement('Description', {}, JSON.stringify(answer)) });
export function readComment(text: string): CommentInfoBean {
  const description = getValueByTagName(parseXml(text), 'Description');
  const answer = parseRecords(description, socialNumbers) as CommentInfoBean & { EXCEPTION?: string };
  if (answer.EXCEPTION) throw new Error(answer.EXCEPTION);
  return { ...answer, RC: 0 };
}

export const writeSavedPost = (postId: string): string =>
  xmlElement('Root', {}, { xml: xmlElement('status', {}, 'Success') + xmlElement('post_id', {}, postId) });

/** Writes the message that tells of a new post: `TYPE=GROUP_POST~SEP~DATA=<ROOT><GROUP_ID>…</GROUP_ID>…</ROOT>`. */
export function writePostNews({ groupId, message, owner, date, ownerName }: CollabPost): string {
  const details = {
    GROUP_ID: groupId,
    POST_MSG: message,
    POST_OWNER: owner,
    POST_DATE: String(date),
    POST_OWNER_NAME: ownerName,
  };
  const elements = Object.entries(details).map(([name, value]) => xmlElement(name, {}, value));
  return `TYPE=GROUP_POST~SEP~DATA=${xmlElement('ROOT', {}, { xml: elements.join('') })}`;
}
/** Returns the id of the group with a new post. Only the first separator counts, as the post may hold the same text. */
export function readNewsGroup(text: string): string {
  const news = text.slice(text.indexOf('~SEP~'));
  return getValueByTagName(parseXml(news.slice(news.indexOf('=') + 1)), 'GROUP_ID');
}

const tags: Record<EntityKind, string> = { U: 'UserCode', G: 'GroupId', C: 'CircleId' };
const kinds = Object.entries(tags) as [EntityKind, string][];

/** `SEARCH_IN_UCG`: all people, groups and circles that the user may name, of the kinds in `filter` ("U,C"). */
export const writeEntities = (entities: Entity[]): string =>
  xmlElement('Root', {}, { xml: entities.map(({ id, name, kind }) => xmlElement(tags[kind], { id }, name)).join('') });
export function readEntities(text: string): Entity[] {
  const root = parseXml(text);
  return kinds.flatMap(([kind, tag]) => {
    // A person who is listed twice counts once, by the later name.
    const names = new Map<string, string>();
    for (const element of root.getElementsByTagName(tag)) {
      const name = (element.textContent ?? '').trim();
      if (name) names.set((element.getAttribute('id') ?? '').trim(), name);
    }
    return [...names].map(([id, name]) => ({ kind, id, name }));
  });
}

/** Members that come and go: `<add_entities><entity>OMAR~U</entity></add_entities>`. */
const writeMembers = (tag: string, entities: readonly Entity[]): string => {
  const written = entities.map(({ id, kind }) => xmlElement('entity', {}, `${id.trim()}~${kind}`));
  return xmlElement(tag, {}, { xml: written.join('') });
};
export interface MemberChange {
  added: readonly Entity[];
  removed: readonly Entity[];
}

type Texts = Record<string, string>;
const writeTexts = (texts: Texts): string =>
  Object.entries(texts)
    .map(([name, value]) => xmlElement(name, {}, value.trim()))
    .join('');

/** `GROUP_DETAILS` of `CREATE_GROUP` and `UPDATE_GROUP`. Without columns only the members change. */
export const writeGroupDetails = (columns: Texts, { added, removed }: MemberChange): string =>
  xmlElement(
    'Root',
    {},
    { xml: writeTexts(columns) + writeMembers('delete_entities', removed) + writeMembers('add_entities', added) },
  );

/**
 * `CIRCLE_DETAILS` of `ADD_CIRCLE` and `UPDATE_CIRCLE`. The circle that bears the user's own code is his list of people
 * and circles. The root of a change has small letters.
 */
export const writeCircleDetails = (circleId: string, columns: Texts, { added, removed }: MemberChange): string =>
  xmlElement(
    circleId ? 'root' : 'Root',
    {},
    {
      xml:
        (circleId && xmlElement('circle_id', {}, circleId)) +
        xmlElement('circle_columns', {}, { xml: writeTexts(columns) }) +
        writeMembers('delete_entities', removed) +
        writeMembers('add_entities', added),
    },
  );

/** Reads the details of a group or circle: its texts, and the members that come and go. */
export function readDetails(text: string): { texts: Texts; added: string[]; removed: string[] } {
  const root = parseXml(text);
  const idsIn = (tag: string) =>
    [...root.querySelectorAll(`${tag} > entity`)].map((entity) => entity.textContent ?? '');
  const plain = [...root.querySelectorAll('*')].filter(
    ({ childElementCount, tagName }) => !childElementCount && !/entit/.test(tagName),
  );
  return {
    texts: Object.fromEntries(plain.map(({ tagName, textContent }) => [tagName, textContent ?? ''])),
    added: idsIn('add_entities'),
    removed: idsIn('delete_entities'),
  };
}

/** `GET_CIRCLE` gives the user's people and circles: `{ CIRCLE: CircleEntry[] }`. */
export interface CircleEntry {
  CIRCLE_ID: string;
  CIRCLE_NAME: string;
  CIRCLE_TYPE: 'U' | 'C';
  /** Document id of a circle's picture. */
  CIRCLE_IMAGE: string;
  /** Owner of a circle. */
  OWNER: string;
  DESCR: string;
  /** "N": those who are added need not accept. */
  ACCEPT_OPT: string;
  MEMBERS: Entity[];
}
export const writeNewCircle = (name: string, id: string, image: string): string =>
  xmlElement('Root', {}, { xml: writeTexts({ CircleName: name, CircleId: id, doc_id: image }) });

/** `GET_MESSAGES`: what the user has shared, newest first. */
export interface SentMessage {
  CHG_DATE: number;
  POST_DESCR: string;
  /** Names of the recipients. */
  toList: string;
}

/** A chosen recipient in the set of a share: "Omar Haddad~OMAR_U". */
export const writeRecipients = (entities: readonly Entity[]): string =>
  `[${entities.map(({ name, id, kind }) => `${name}~${id}_${kind}`).join(', ')}]`;
/** Reads the ids of the recipients with their kinds: "OMAR~U". Names may hold commas. */
export const readRecipients = (text: string): string[] =>
  [...text.matchAll(/~([^~]*)_([UGC])(?=, |\]$)/g)].map(([, id, kind]) => `${id}~${kind}`);

/**
 * `SESS_MEETING` invites to a meeting: `MEETING_INFO` is one of these, `GROUP_ID` the group that it is for, and
 * `randomStr` names the invitation: one that is sent again replaces the first. `MeetingListServlet` with
 * `action` "meeting_list" and the group in `Data` gives those to come: `{ MEETINGS: MeetingInfo[] }`.
 */
export const meetingServlet = 'MeetingListServlet';
/** A meeting. The members with a single letter are codes that the suite expects; the app knows no others. */
export interface MeetingInfo {
  descr: string;
  /** "dd/MM/yy HH:mm a" */
  meetingDate: string;
  sessionTime: 'A';
  security: 'P';
  sessionState: 'P';
  sessionType: 'M';
  /** "HH:mm a" */
  metEndTime: string;
  currentStatus: 'I';
  /** "dd/MM/yy" */
  statusDate: string;
  participant: { ptName: string; ptId: string; ptRole: 'I' }[];
}

/** A presentation that is shared with the user's devices. */
export interface CollabContent {
  id: string;
  /** Extension of its name. */
  type: string;
}
