/*
 * Keeps the social life of each company in memory: groups, circles, posts, comments, reactions and
 * notifications sit in one `Social` object, which `socialOf` builds with samples at the first call
 * and hands out again later. The writing functions append to its flat arrays and take new ids from
 * its shared counter. The reading functions join those arrays by id at each call, so a post's
 * reactions, comments and documents are counted when it is sent, not stored with it. No set-up
 * call is needed, because these functions go through `socialOf` themselves.
 */
import {
  postObject,
  writeAssistantStart,
  type CollabPost,
  type CommentInfoBean,
  type CommentList,
  type Entity,
  type Reactions,
  type MeetingInfo,
  type SentMessage,
  type TextMark,
  type VeltoCollabDataWrapper,
  type VeltoNotification,
} from '../../src/contract/index.ts';
import { savedRow } from './definitions.ts';
import { listDocuments } from './documents.ts';
import type { Company, User } from './index.ts';

export interface Group extends VeltoCollabDataWrapper {
  /** Members of the group, and people who were invited and have not accepted yet. */
  members: (Entity & { accepted: boolean })[];
}
export interface Circle {
  id: string;
  name: string;
  description: string;
  image: string;
  acceptOption: string;
  owner: string;
  members: Entity[];
}
type Post = Omit<CollabPost, 'reactions' | 'comments' | 'attachmentCount'>;

export interface Social {
  groups: Group[];
  circles: Circle[];
  /** People and circles on a user's own list, by user code. */
  contacts: Map<string, Entity[]>;
  /** Posts, oldest first. A post belongs to a group, or to a user's space: then `groupId` is the user code. */
  posts: Post[];
  /** Ids of new posts, groups and the like, by the reference of the request. A repeated request creates nothing new. */
  idsByReference: Map<string, string>;
  /**
   * Comments on posts, on records and on other comments share this list and are told apart by the
   * parent id in `PI`. They stay in the order in which they were added, on which `listComments`
   * relies.
   */
  comments: CommentInfoBean[];
  /**
   * `id` is the kind of reaction, by which `reactionsOf` groups the entries; it does not identify
   * an entry.
   */
  reactions: { postId: string; userId: string; id: string; at: number }[];
  /** Notifications that users have not read, with the user code of the receiver. */
  notifications: (VeltoNotification & { to: string })[];
  sent: (SentMessage & { from: string })[];
  /** Annotations by the record and element that they belong to. */
  annotations: Map<string, TextMark[]>;
  meetings: { groupId: string; info: MeetingInfo }[];
  /**
   * Last number given out, shared by the ids of posts (P), comments (K) and notifications (M). It
   * starts at 100, so the first sample post becomes P101 and cannot collide with the older posts
   * P1 to P24.
   */
  counter: number;
}

/**
 * The keys are held weakly, so a store can be collected together with its company.
 */
const stores = new WeakMap<Company, Social>();
const hour = 3_600_000;

/**
 * An unknown code serves as its own name, so there is still a text to show.
 */
export const nameOfUser = ({ users }: Company, code: string): string =>
  users.find((user) => user.code === code)?.name ?? code;
export const userEntity = (company: Company, code: string): Entity => ({
  name: nameOfUser(company, code),
  id: code,
  kind: 'U',
});

/**
 * Fills in the defaults of a group. `rest` is spread last and so overrides them: G2 gets 'O' for
 * `postAllowTo` in place of 'A'.
 */
const group = (
  company: Company,
  groupId: string,
  groupName: string,
  description: string,
  groupOwner: string,
  members: string[],
  rest: Partial<Group> = {},
): Group => ({
  groupId,
  groupName,
  description,
  imageDocId: '',
  groupOwner,
  groupModerator: groupOwner,
  isAttachMandatory: 'N',
  isAutoDownload: 'N',
  postAllowTo: 'A',
  isApprove: 'N',
  groupStatus: 'Active',
  // Vera has been invited, and has not accepted yet.
  members: members.map((code) => ({ ...userEntity(company, code), accepted: code !== 'VERA' })),
  ...rest,
});

/**
 * Must run from the oldest to the newest, because `addPost` appends and `posts` is kept oldest
 * first.
 */
const samplePosts: [group: string, owner: string, hoursAgo: number, message: string, comments: [string, string][]][] = [
  ['G2', 'TESS', 75, 'The cold store is open again. Deliveries go through gate 3 until Friday.', []],
  ['G1', 'TESS', 52, 'Who has the key to the demo van?', [['MAYA', 'It hangs in the office, second hook.']]],
  ['MAYA', 'MAYA', 50, 'Notes for the spring fair: stand 14, bring the small display.', []],
  ['OMAR', 'OMAR', 49, 'I am in the north region all week. Call me before ten.', []],
  [
    'G1',
    'OMAR',
    26,
    'Lindgren & Sons wants the new olive oil in all seven shops.\nWell done, everybody!',
    [
      ['TESS', 'Great news!'],
      ['MAYA', 'The first order is on its way.'],
      ['ASHA', 'Shall we plan a tasting?'],
    ],
  ],
  ['G1', 'MAYA', 3, 'The new price list is in the documents of order SO-1140.', []],
];

const sampleMessages: [from: string, hoursAgo: number, message: string, to: string][] = [
  ['MAYA', 97, 'The leaflet of Harbour Oats, for those who visit hotels this week.', 'Regional Managers, Tess Okafor'],
  ['MAYA', 29, 'Our stand at the fair: who brings what?', 'Fair Team'],
  ['MAYA', 5, 'Northside Cash & Carry has moved its order to the morning.', 'Omar Haddad'],
];

export function socialOf(company: Company): Social {
  const existing = stores.get(company);
  if (existing) return existing;
  const social: Social = {
    groups: [
      group(company, 'G1', 'Field Sales North', 'What happens on the road', 'OMAR', [
        'OMAR',
        'MAYA',
        'TESS',
        'ASHA',
        'VERA',
      ]),
      group(company, 'G2', 'Harbour Depot News', 'Opening hours, gates and stock', 'TESS', ['TESS', 'MAYA', 'OMAR'], {
        postAllowTo: 'O',
      }),
      group(company, 'G3', 'Product Questions', 'Ask those who know', 'MAYA', ['MAYA', 'OMAR', 'LEON']),
    ],
    circles: [
      {
        id: 'C1',
        name: 'Regional Managers',
        description: 'All regions',
        image: '',
        acceptOption: 'Y',
        owner: 'OMAR',
        members: ['OMAR', 'NILS'].map((code) => userEntity(company, code)),
      },
      {
        id: 'C2',
        name: 'Fair Team',
        description: 'Spring fair',
        image: '',
        acceptOption: 'Y',
        owner: 'MAYA',
        members: ['MAYA', 'TESS', 'ASHA'].map((code) => userEntity(company, code)),
      },
    ],
    contacts: new Map([
      [
        'MAYA',
        [
          userEntity(company, 'OMAR'),
          { name: 'Fair Team', id: 'C2', kind: 'C' },
          { name: 'Regional Managers', id: 'C1', kind: 'C' },
        ],
      ],
    ]),
    posts: [],
    idsByReference: new Map(),
    comments: [],
    reactions: [],
    notifications: [],
    sent: sampleMessages.map(([from, hoursAgo, POST_DESCR, toList]) => {
      return { from, CHG_DATE: Date.now() - hoursAgo * hour, POST_DESCR, toList };
    }),
    annotations: new Map(),
    meetings: [],
    counter: 100,
  };
  // The store is registered before it is filled: `addPost`, `addComment` and `notify` call
  // `socialOf` themselves, and without this entry each such call would start to build another
  // store, without end.
  stores.set(company, social);
  for (const [groupId, owner, hoursAgo, message, comments] of samplePosts) {
    const date = Date.now() - hoursAgo * hour;
    const { postId } = addPost(company, { groupId, owner, message, date });
    // Comments follow their post at steps of ten minutes: the three on the post of 26 hours ago
    // come 10, 20 and 30 minutes after it.
    for (const [index, [author, text]] of comments.entries())
      addComment(company, author, postId, text, date + (index + 1) * 600_000);
    if (comments.length) social.reactions.push({ postId, userId: 'ASHA', id: '1', at: date + 60_000 });
  }
  // Comments on an order: the client shows them below its documents.
  const [question, answered] = [
    addComment(company, 'OMAR', 'SO-1140', 'Is the gate at the back open?', Date.now() - 30 * hour),
    addComment(company, 'ASHA', 'SO-1140', 'Two boxes came late.', Date.now() - 26 * hour),
    addComment(company, 'OMAR', 'SO-1140', 'The invoice is on its way.', Date.now() - hour),
  ];
  // A reply has the `CI` of a comment as its parent. It therefore counts in the `RC` of that
  // comment and does not appear in the list of the order itself.
  addComment(company, 'ASHA', question.CI, 'From seven on.', Date.now() - 29 * hour);
  addComment(company, 'OMAR', answered.CI, 'Thanks, I have told the depot.', Date.now() - 25 * hour);
  // Older posts, so that the group has several pages.
  const words = [
    'Route plan is out.',
    'Van 2 is back from service.',
    'Thanks for the quick help!',
    'Stock is counted.',
  ];
  // One post every 12 hours, from 400 hours ago (P1) to 124 hours ago (P24). Even the last is
  // older than the first sample post, at 75 hours, so putting them all in front keeps `posts` in
  // order. P21 is marked as deleted.
  const past = Array.from({ length: 24 }, (_, index) => ({
    postId: `P${index + 1}`,
    groupId: 'G1',
    message: words[index % words.length]!,
    owner: index % 3 ? 'TESS' : 'OMAR',
    ownerName: nameOfUser(company, index % 3 ? 'TESS' : 'OMAR'),
    date: Date.now() - (400 - index * 12) * hour,
    isDeleted: index === 20,
  }));
  social.posts.unshift(...past);
  const notifyUser = (to: string, from: string, message: string, redirect: string) =>
    notify(company, to, from, message, redirect);
  // The last argument takes three forms here: "SOC." with a group id, an object name and a record
  // id joined by a colon, or "AST." with the text from `writeAssistantStart`.
  notifyUser('MAYA', 'OMAR', 'Omar Haddad has added you to Field Sales North.', 'SOC.G1');
  notifyUser('MAYA', 'OMAR', 'Please look at order SO-1140 again: the customer has called.', 'sales_order:SO-1140');
  const answer = { response: 'Albion Stores pays within <b>30 days</b> from today on.', modelName: 'Credit control' };
  const request = 'When does Albion Stores pay?';
  const start = writeAssistantStart(request, { Response: { identity: 'credit-1', ...answer } });
  notifyUser('MAYA', 'OMAR', 'The assistant has an answer about Albion Stores.', `AST.${start}`);
  notifyUser('OMAR', 'TESS', 'The gates of the Harbour Depot have changed.', 'SOC.G2');
  return social;
}

/**
 * Stores an unread notification for one user. The sender's name is looked up now and kept in the
 * entry, so a later change of name does not reach it.
 */
export function notify(company: Company, to: string, from: string, message: string, redirect: string): void {
  const social = socialOf(company);
  const id = `M${++social.counter}`;
  social.notifications.push({
    to,
    msg_id: id,
    message,
    fromcode: from,
    user_name: nameOfUser(company, from),
    msg_txt: message,
    redirect,
  });
}

/** Adds a post. `reference` is the id under which its documents were uploaded. */
export function addPost(
  company: Company,
  { reference = '', ...content }: Pick<Post, 'groupId' | 'owner' | 'message' | 'date'> & { reference?: string },
): Post {
  const social = socialOf(company);
  const postId = `P${++social.counter}`;
  // `reference` was split off from `content` in the parameters, so it does not become a field of
  // the post.
  const post = { ...content, postId, ownerName: nameOfUser(company, content.owner), isDeleted: false };
  social.posts.push(post);
  // The documents of a post belong to a record with a key such as "P101~G2". `postWithComments`
  // builds the same key to count them, so the two must change together. If the company has no
  // records of this object, only the post is stored.
  const records = company.records.get(postObject.objName);
  records?.push([savedRow(1, 1, { post_ref: `${postId}~${content.groupId}`, files: reference }, ['post_ref'])]);
  return post;
}

/** Adds a comment. `parent` is the id of a post, a comment or a record. */
export function addComment(
  company: Company,
  owner: string,
  parent: string,
  text: string,
  at = Date.now(),
): CommentInfoBean {
  const social = socialOf(company);
  // `RC` stays 0 in the store; `listComments` sets the number of replies in the copies that it
  // returns.
  const comment = {
    PI: parent,
    CI: `K${++social.counter}`,
    TX: text,
    TS: at,
    OI: owner,
    ON: nameOfUser(company, owner),
    RC: 0,
  };
  social.comments.push(comment);
  return comment;
}

/** Comments `start` to `end`, the newest first. `RM` is the number of those that follow. */
export function listComments(company: Company, parent: string, start: number, end: number): CommentList {
  const { comments } = socialOf(company);
  // `filter` returns a new array, so `reverse` leaves the stored order as it is.
  const all = comments.filter(({ PI }) => PI === parent).reverse();
  // Positions count from 1 and `end` is included: 1 to 2 of three comments becomes `slice(0, 2)`
  // and leaves an `RM` of 1. An `end` behind the last comment gives 0 instead of a negative
  // number.
  const CMTS = all
    .slice(start - 1, end)
    .map((comment) => ({ ...comment, RC: comments.filter(({ PI }) => PI === comment.CI).length }));
  return { RM: Math.max(0, all.length - end), CMTS };
}

export function reactionsOf(company: Company, postId: string): Reactions {
  const answer: Reactions = {};
  for (const one of socialOf(company).reactions.filter((reaction) => reaction.postId === postId)) {
    // The first reaction of a kind creates the entry that later ones add to. A post without
    // reactions gets an empty object.
    const reaction = (answer[one.id] ??= { count: 0, usersList: [] });
    reaction.count++;
    reaction.usersList.push({ userId: one.userId, userName: nameOfUser(company, one.userId), addTimestamp: one.at });
  }
  return answer;
}

/** Number of comments that are sent with each post. */
const firstComments = 2;

/**
 * Works on a copy, so the stored post gains no counts that could go stale. The comments are the
 * newest two, and their `RM` tells how many older ones can still be loaded.
 */
export const postWithComments = (company: Company, post: Post): CollabPost => ({
  ...post,
  attachmentCount: listDocuments(company, postObject.objName, `${post.postId}~${post.groupId}`).length,
  reactions: reactionsOf(company, post.postId),
  comments: listComments(company, post.postId, 1, firstComments),
});

/** User codes of people and of the members of circles, each once. */
export function peopleIn(company: Company, entities: readonly Entity[]): string[] {
  // Circles are resolved one level deep: the ids of their members are taken as user codes. An
  // unknown circle adds nobody. MAYA together with the circle C2 gives MAYA, TESS and ASHA.
  const { circles } = socialOf(company);
  const codes = entities.flatMap(({ id, kind }) =>
    kind === 'U' ? id : (circles.find((circle) => circle.id === id)?.members.map((member) => member.id) ?? []),
  );
  return [...new Set(codes)];
}

/**
 * Finds members directly or through a circle. `accepted` is not looked at, so VERA gets G1 while
 * her invitation is still open.
 */
export const groupsOf = (company: Company, { code }: User): Group[] =>
  socialOf(company).groups.filter(({ members }) => peopleIn(company, members).includes(code));
