/*
 * Answers the requests about groups, circles, posts, comments, reactions, marks, meetings and
 * notifications. Their state lies in the object that `socialOf` returns for the company, and the
 * handlers change it directly. Requests that read posts or comment on them pass `inGroup` or
 * `forReaders`, which check the user's access first. Requests that create something may carry a
 * reference; `idsByReference` keeps what the first one made, so that a repeated one changes it
 * instead of creating a second. New and changed posts go to their readers by `suite.push`, other
 * news by `notify`.
 */
import { escapeHtml } from '../../src/base/index.ts';
import {
  documentServlet,
  errorAnswer,
  groupServlet,
  meetingServlet,
  notificationServlet,
  postObject,
  postServlet,
  readCommentText,
  readDetails,
  readRecipients,
  socialServlet,
  taggingServlet,
  writeComment,
  writeEntities,
  writeNewCircle,
  writeNotifications,
  writePostNews,
  writeSavedPost,
  type CircleEntry,
  type Entity,
  type EntityKind,
  type MeetingInfo,
  type TextMark,
  type VeltoCollabDataWrapper,
} from '../../src/contract/index.ts';
import { documentsOf, findDocument } from '../company/documents.ts';
import {
  groupsOf,
  addComment,
  addPost,
  listComments,
  notify,
  peopleIn,
  reactionsOf,
  socialOf,
  postWithComments,
  userEntity,
  type Group,
} from '../company/social.ts';
import type { Conversation, Reply, Session, SessionCall } from '../suite.ts';

const refuse = (message: string) => errorAnswer({ id: 'SOCIAL', message, description: 'Nothing was changed.' });
/**
 * Searches only the user's own groups, so an unknown group and one he does not belong to both give
 * undefined.
 */
const findGroup = ({ suite, session }: SessionCall, id: string): Group | undefined =>
  groupsOf(suite.company, session.user).find(({ groupId }) => groupId === id);

/** Answers a request about a group of the user or about a user's space, which all may read. Refuses other groups. */
const inGroup = (answer: (call: SessionCall, groupId: string) => Reply) => (call: SessionCall) => {
  const groupId = call.get('GROUP_ID');
  // A space has no group entry: its id is the code of its user. The request must also say
  // "MySpace", otherwise the id is looked up as a group.
  const isSpace = call.get('MENU') === 'MySpace' && call.suite.company.users.some(({ code }) => code === groupId);
  return isSpace || findGroup(call, groupId) ? answer(call, groupId) : refuse('You do not belong to this group.');
};

/**
 * Turns the stored order around. `filter` has made a new array by then, so `reverse` does not
 * touch the stored posts.
 */
const postsIn = ({ suite: { company } }: SessionCall, groupId: string) =>
  socialOf(company)
    .posts.filter((post) => post.groupId === groupId)
    .reverse();

/** Whether the user may post in a group. `postAllowTo` is "A" for all, "O" for the owner, "M" for the moderator. */
function mayPost({ groupOwner, groupModerator, postAllowTo, groupStatus }: Group, { user }: Session): boolean {
  // For "A" the user's own code is looked up, which makes the comparison below true for everybody.
  // Owner and moderator may be given by user code or by employee code, so both are compared. A
  // group that is not active takes no posts, not even from its owner.
  const allowed = { A: user.code, O: groupOwner, M: groupModerator }[postAllowTo];
  return groupStatus === 'Active' && (allowed === user.code || allowed === user.employeeCode);
}

/** Adds a post, or changes the text of the one with an id, and sends it to all members of its group. Returns its id. */
function publish(call: SessionCall, groupId: string, message: string, reference: string, postId?: string): string {
  const { company } = call.suite;
  const { user } = call.session;
  // Without a `postId` no post matches, and a new one is added.
  const before = socialOf(company).posts.find((one) => one.postId === postId);
  const post = before ?? addPost(company, { groupId, owner: user.code, message, date: Date.now(), reference });
  post.message = message;
  const group = socialOf(company).groups.find((one) => one.groupId === groupId);
  // If no group has this id, it is the code of a user, and the post in his space goes to him
  // alone.
  const readers = group ? peopleIn(company, group.members) : [groupId];
  // Runs for changed posts too, so readers who have the old text receive the new one.
  for (const code of readers) call.suite.push(code, 'GROUP_POST', writePostNews(postWithComments(company, post)));
  return post.postId;
}

function savePost(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const { idsByReference } = socialOf(suite.company);
  const [groupId, message, reference] = [get('groupIdCollab'), get('postData'), get('attachmentList')];
  const key = [session.user.code, reference].join('/');
  const group = findGroup(call, groupId);
  // The user's own code as group id means his own space, where no group rights apply.
  if (groupId !== session.user.code && !(group && mayPost(group, session)))
    return refuse('You may not post in this group.');
  // Blanks alone are no message, but blanks around a text count towards the 500 characters.
  if (!message.trim() || message.length > 500) return refuse('A post has 1 to 500 characters.');
  // A repeated request with the same attachments finds the id of the first post, so `publish`
  // changes that post.
  const postId = publish(call, groupId, message, reference, idsByReference.get(key));
  // Posts without attachments have an empty reference. Storing it would give all of a user's plain
  // posts one key, and each would overwrite the last.
  if (reference) idsByReference.set(key, postId);
  return writeSavedPost(postId);
}

/** Person, circle or group of a text "MAYA~U". */
const entityOf = ({ suite: { company } }: SessionCall, text: string): Entity => {
  // "MAYA" without a kind counts as a user.
  const [id = '', kind = 'U'] = text.split('~') as [string, EntityKind];
  const { circles, groups } = socialOf(company);
  // The name comes from the stored circle or group and not from the request. An id that neither
  // has is taken for a user, whatever kind the text gives.
  const name = circles.find((circle) => circle.id === id)?.name ?? groups.find((one) => one.groupId === id)?.groupName;
  return name ? { id, kind, name } : userEntity(company, id);
};

/**
 * "yes" and "Y" give "Y"; a missing or empty text gives "N".
 */
const flagOf = (text = '') => (text.toUpperCase().startsWith('Y') ? 'Y' : 'N');

/**
 * Creates a group, changes one, or takes a leaving member out. All checks for an existing group
 * run before its first change, so a refused request leaves it as it was.
 */
function saveGroup(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const social = socialOf(suite.company);
  const { code } = session.user;
  const { texts: details, added, removed } = readDetails(get('GROUP_DETAILS'));
  const isNew = get('action') === 'CREATE_GROUP';
  const key = `${code}/${get('randomStr') || get('attachments')}`;
  // A repeated creation finds the group of the first request by its key and goes on as a change of
  // it.
  let group = findGroup(call, isNew ? (social.idsByReference.get(key) ?? '') : get('GROUP_ID'));
  if (!isNew && !group) return refuse('You do not belong to this group.');
  // A member leaves a group by a request that takes out only himself.
  const leaves = !added.length && removed.length === 1 && removed[0] === `${code}~U` && !details.group_name;
  if (group && group.groupOwner !== code && !leaves) return refuse('Only its owner may change a group.');
  const others = group?.members.filter(({ id, kind }) => `${id}~${kind}` !== `${code}~U`) ?? [];
  // Someone who is also in the group through a circle would remain a member after his own entry is
  // gone, so leaving is refused.
  if (leaves && peopleIn(suite.company, others).includes(code))
    return refuse('You belong to this group with a circle. Its owner can take you out.');
  if (!group) {
    if (!details.group_name) return refuse('A group needs a name.');
    const members = [{ ...userEntity(suite.company, code), accepted: true }];
    // The creator belongs to his group at once, without an invitation. The cast is needed because
    // the remaining fields are filled from `columns` below.
    group = { groupId: `G${++social.counter}`, groupOwner: code, members } as Group;
    social.groups.push(group);
    if (get('randomStr')) social.idsByReference.set(key, group.groupId);
  }
  // A request without a name changes only the members. One with a name must bring all details,
  // because missing ones overwrite the old: a missing flag becomes "N" and a missing status
  // "Active".
  if (details.group_name) {
    const columns: Partial<VeltoCollabDataWrapper> = {
      groupName: details.group_name,
      description: details.group_descr,
      imageDocId: details.doc_id,
      groupModerator: details.moderator,
      postAllowTo: details.post_allow_to,
      isApprove: flagOf(details.accept_opt),
      isAttachMandatory: flagOf(details.attach_mandatory),
      isAutoDownload: flagOf(details.auto_download),
      groupStatus: details.group_stat === 'Inactive' ? 'Inactive' : 'Active',
    };
    Object.assign(group, columns);
  }
  // Entries that are added again are dropped here as well, so each appears once in the new list,
  // with the state of the new invitation.
  const staying = group.members.filter(({ id, kind }) => ![...removed, ...added].includes(`${id}~${kind}`));
  const invited = added.map((text) => entityOf(call, text));
  // A circle cannot accept an invitation, so it belongs to the group at once.
  const accepts = ({ kind }: Entity) => kind === 'C' || group.isApprove === 'N';
  // `isApprove` has its new value by now, so a request that switches approval off admits its own
  // guests at once.
  group.members = [...staying, ...invited.map((entity) => ({ ...entity, accepted: accepts(entity) }))];
  // `peopleIn` turns circles into their people, so those who come with an invited circle are told
  // too.
  for (const person of peopleIn(suite.company, invited))
    notify(
      suite.company,
      person,
      code,
      `${session.user.name} has added you to ${group.groupName}.`,
      `SOC.${group.groupId}`,
    );
  return 'Success';
}

/** Changes a circle, or the user's own list of people and circles, whose id is his user code. */
function updateCircle(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const social = socialOf(suite.company);
  const { code } = session.user;
  const { texts: details, added, removed } = readDetails(get('CIRCLE_DETAILS'));
  // As in `saveGroup`, an entry that is added again loses its old place, so it is not listed
  // twice.
  const change = (members: Entity[]) => [
    ...members.filter(({ id, kind }) => ![...removed, ...added].includes(`${id}~${kind}`)),
    ...added.map((text) => entityOf(call, text)),
  ];
  if (details.circle_id === code) {
    social.contacts.set(code, change(social.contacts.get(code) ?? []));
    return 'Success';
  }
  // The owner is part of the search, so an unknown circle gets the same refusal as someone else's.
  const circle = social.circles.find(({ id, owner }) => id === details.circle_id && owner === code);
  if (!circle) return refuse('Only its owner may change a circle.');
  // With `||` an empty name or accept option keeps the old value, since a circle needs a name.
  // With `??` an empty description or image replaces the old one, so these can be cleared.
  Object.assign(circle, {
    name: details.circle_name || circle.name,
    description: details.circle_descr ?? circle.description,
    image: details.doc_id ?? circle.image,
    acceptOption: details.accept_opt || circle.acceptOption,
    members: change(circle.members),
  });
  return 'Success';
}

function addCircle(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const social = socialOf(suite.company);
  const { texts: details, added } = readDetails(get('CIRCLE_DETAILS'));
  const { circle_name: name = '', circle_descr: description = '', doc_id: image = '' } = details;
  if (!name) return refuse('Circle Name should not be empty.');
  const { code } = session.user;
  const key = `${code}/${get('randomStr')}`;
  // A repeated request reuses the first id, and the counter moves only for a new circle. Groups
  // draw on the same counter, so the numbers after "G" and "C" have gaps.
  const id = social.idsByReference.get(key) ?? `C${++social.counter}`;
  const members = added.map((text) => entityOf(call, text));
  const circle = { id, name, description, image, acceptOption: details.accept_opt ?? '', owner: code, members };
  // Dropping a circle with the same id first makes a repeated request replace it.
  social.circles = [...social.circles.filter((other) => other.id !== id), circle];
  const others = (social.contacts.get(code) ?? []).filter((other) => other.id !== id);
  // The creator's contacts must get the circle as well, because `listCircle` starts from them and
  // would not show it otherwise.
  social.contacts.set(code, [...others, { id, name, kind: 'C' }]);
  if (get('randomStr')) social.idsByReference.set(key, id);
  return writeNewCircle(name, id, image);
}

const listCircle = ({ suite: { company }, session }: SessionCall): Reply => {
  const { contacts, circles } = socialOf(company);
  const CIRCLE = (contacts.get(session.user.code) ?? []).flatMap(({ id, name, kind }): CircleEntry[] => {
    const circle = circles.find((one) => one.id === id);
    // A contact whose circle does not exist is left out. People never have a circle and go on with
    // empty circle fields.
    if (kind === 'C' && !circle) return [];
    // The circle's own name goes first, because `updateCircle` renames the circle but not the
    // contact entry.
    return [
      {
        CIRCLE_ID: id,
        CIRCLE_NAME: circle?.name ?? name,
        CIRCLE_TYPE: circle ? 'C' : 'U',
        CIRCLE_IMAGE: circle?.image ?? '',
        OWNER: circle?.owner ?? '',
        DESCR: circle?.description ?? '',
        ACCEPT_OPT: circle?.acceptOption ?? '',
        MEMBERS: circle?.members ?? [],
      },
    ];
  });
  return JSON.stringify({ CIRCLE });
};

const listEntities = (call: SessionCall): Reply => {
  const { company } = call.suite;
  const { user } = call.session;
  const kinds = call.get('filter').toUpperCase().split(',');
  // People and circles are offered from the whole company, groups only if the user belongs to
  // them. The filter then keeps the wanted kinds: "u,g" selects users and groups.
  const all: Entity[] = [
    ...company.users.map(({ code }) => userEntity(company, code)),
    ...groupsOf(company, user).map(({ groupId: id, groupName: name }): Entity => ({ id, name, kind: 'G' })),
    ...socialOf(company).circles.map(({ id, name }): Entity => ({ id, name, kind: 'C' })),
  ];
  return writeEntities(all.filter(({ kind }) => kinds.includes(kind)));
};

/**
 * Posts a message and its documents in each chosen group, and in the space of each chosen person. A share that comes
 * again under its reference replaces the first one.
 */
function share(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const { company } = suite;
  const entities = readRecipients(get('groupSet')).map((text) => entityOf(call, text));
  if (!entities.length) return refuse('Nobody is chosen.');
  const { idsByReference, sent } = socialOf(company);
  const reference = `${session.user.code}/${get('randomStr')}`;
  // Posts that an earlier request with this reference has made: post ids by group or user.
  const earlier = new Map(
    (idsByReference.get(reference) ?? '').split(',').map((entry) => entry.split('~') as [string, string]),
  );
  const groups = entities.filter(({ kind }) => kind === 'G').map(({ id }) => id);
  const found = groups.map((id) => findGroup(call, id));
  // Every group is checked before the first post is made, so a refusal leaves no share half done.
  if (!found.every((group) => group && mayPost(group, session))) return refuse('You may not post in this group.');
  const people = peopleIn(
    company,
    entities.filter(({ kind }) => kind !== 'G'),
  );
  // Groups stay single places, while circles have been turned into their people, each of whom gets
  // a post in his own space.
  const places = [...groups, ...people];
  // Withdraws posts of the earlier request from places that are no longer chosen. If the first
  // share went to G4 and G5 and the repeated one goes to G4, the post in G5 is marked as deleted.
  for (const post of socialOf(company).posts)
    if (earlier.get(post.groupId) === post.postId && !places.includes(post.groupId)) post.isDeleted = true;
  const ids = places.map((place) => {
    // A place from the earlier request keeps its post and gets the new text; a new place gets a
    // new post.
    const postId = publish(call, place, get('postData'), '', earlier.get(place));
    for (const id of get('DocIds').split(',').filter(Boolean))
      findDocument(company, id)?.recordPaths.push(`colab_post_gwt/${postId}~${place}`);
    // Joined by commas, these entries are the text from which `earlier` is read next time, as in
    // "G4~P8,MAYA~P9". Place and id must stay in this order.
    return `${place}~${postId}`;
  });
  // Groups are not notified here, since `publish` already pushes the post to their members. People
  // who had the share before are not told again.
  for (const code of people)
    if (!earlier.has(code))
      notify(company, code, session.user.code, `${session.user.name}: ${get('postData')}`, 'SOC.MySpace');
  // The list of sent messages gets one entry per share; a repeated request under a stored
  // reference adds none.
  if (!idsByReference.has(reference))
    sent.push({
      from: session.user.code,
      CHG_DATE: Date.now(),
      POST_DESCR: get('postData'),
      toList: entities.map(({ name }) => name).join(', '),
    });
  if (get('randomStr') || get('attachments')) idsByReference.set(reference, ids.join());
  return 'Success';
}

/** Whether the user may read a post or its comments. True for the ids of records and documents. */
function mayRead(call: SessionCall, id: string): boolean {
  const { posts, comments } = socialOf(call.suite.company);
  const comment = comments.find(({ CI }) => CI === id);
  // A comment may answer another comment, so this climbs from parent to parent until it reaches
  // the post, whose group decides.
  if (comment) return mayRead(call, comment.PI);
  const post = posts.find(({ postId }) => postId === id);
  // All may read a user's space, so membership matters only for posts in groups.
  const isSpace = call.suite.company.users.some(({ code }) => code === post?.groupId);
  return !post || isSpace || Boolean(findGroup(call, post.groupId));
}
/** Answers a request about a post, or refuses it if the user may not read the post. `parameter` names the post's id. */
const forReaders = (parameter: string, answer: (call: SessionCall) => Reply) => (call: SessionCall) =>
  mayRead(call, call.get(parameter)) ? answer(call) : refuse('You do not belong to this group.');

/**
 * Sets the user's reaction to a post, or removes it. `parameter` names the parameter with the new reaction; null
 * removes the old one. Each user has one reaction, so a repeated request changes nothing.
 */
const react = (parameter: string | null) =>
  forReaders('POST_ID', ({ suite: { company }, session, get }): Reply => {
    const social = socialOf(company);
    const [postId, userId] = [get('POST_ID'), session.user.code];
    // Keeps whatever differs in post or user, so just this user's reaction to this post goes. It
    // must run before the new one is added.
    social.reactions = social.reactions.filter((one) => one.postId !== postId || one.userId !== userId);
    if (parameter) social.reactions.push({ postId, userId, id: get(parameter), at: Date.now() });
    return JSON.stringify(reactionsOf(company, postId));
  });

function makeComment({ suite: { company }, session, get }: SessionCall): Reply {
  const [parent, text] = [get('REF_ID'), get('COMMENT_TEXT')];
  const { posts, comments, idsByReference } = socialOf(company);
  const post = posts.find(({ postId }) => postId === parent);
  // A known post only has to be undeleted. If the parent is no post but the series says so, it
  // must be an existing comment. Parents of other series, such as records, are not looked up.
  const isOnPost = get('REF_SER') === postObject.refSeries;
  if (post ? post.isDeleted : isOnPost && !comments.some(({ CI }) => CI === parent))
    return writeComment({ EXCEPTION: 'This post is no longer there.' });
  const { user } = session;
  const key = `${user.code}/${get('randomStr')}`;
  const earlier = comments.find(({ CI }) => CI === idsByReference.get(key));
  // A repeated request changes the text of the first comment and ends here, before the author of
  // the post is notified a second time.
  if (earlier) return writeComment(Object.assign(earlier, { TX: text }));
  // Nobody is notified of his own comment.
  if (post && post.owner !== user.code) {
    const isSpace = company.users.some(({ code }) => code === post.groupId);
    // Gives "SOC.MySpace:MAYA" for a post in a user's space and "SOC.G4" for one in a group.
    const place = isSpace ? `MySpace:${post.groupId}` : post.groupId;
    notify(company, post.owner, user.code, `${user.name} has answered you: ${readCommentText(text)}`, `SOC.${place}`);
  }
  const comment = addComment(company, user.code, parent, text);
  // Without this test, comments sent without `randomStr` would share one key, and each would
  // overwrite the one before.
  if (get('randomStr')) idsByReference.set(key, comment.CI);
  return writeComment(comment);
}

/**
 * Returns a new array, so the caller may reverse it without changing the stored order.
 */
const notificationsOf = ({ suite: { company }, session }: SessionCall) =>
  socialOf(company).notifications.filter(({ to }) => to === session.user.code);

/** Reads, saves and deletes marks in a record's texts. Refuses a mark without a record: it would show in all texts. */
function answerMarks({ suite: { company }, session, get, method, body }: SessionCall): Reply {
  const [series, id, element] = ['rs', 'ri', 'ei'].map(get);
  if (!id?.trim()) return refuse('A mark needs a record.');
  const { annotations } = socialOf(company);
  // Series, record and text element together form the key, so the marks of each text are kept
  // apart.
  const place = [series, id, element].join('\n');
  const marks = annotations.get(place) ?? [];
  if (method === 'GET') return JSON.stringify({ rows: marks });
  // Only POST brings a mark. Any other method that gets here deletes the mark whose id is in the
  // request.
  const mark = method === 'POST' ? (JSON.parse(body) as TextMark) : undefined;
  const markId = mark?.id ?? get('id');
  const before = marks.find((other) => other.id === markId);
  // A new mark has no `before` and passes; an existing one can be changed or deleted by its author
  // alone.
  if (before && before.userId !== session.user.code) return refuse('Only its author may change a mark.');
  const others = marks.filter((other) => other !== before);
  // The author is written after the fields of the request, so the session decides who he is and
  // not the body.
  const saved = mark && { ...mark, userId: session.user.code, userName: session.user.name };
  annotations.set(place, saved ? [...others, saved] : others);
  return saved ? JSON.stringify(saved) : 'Success';
}

function invite(call: SessionCall): Reply {
  const { suite, session, get } = call;
  const { meetings, idsByReference } = socialOf(suite.company);
  const [groupId, reference] = [get('GROUP_ID'), `${session.user.code}/${get('randomStr')}`];
  if (!findGroup(call, groupId)) return refuse('You do not belong to this group.');
  const text = get('MEETING_INFO');
  // Meetings have no ids, so `idsByReference` holds the whole text of an invitation.
  if (idsByReference.get(reference) === text) return 'Success';
  // A changed invitation takes the place of the earlier one. This compares texts, so the client's
  // JSON must look as JSON.stringify writes it: a blank after a colon would prevent the match.
  const before = meetings.findIndex(({ info }) => JSON.stringify(info) === idsByReference.get(reference));
  if (before >= 0) meetings.splice(before, 1);
  idsByReference.set(reference, text);
  const info = JSON.parse(text) as MeetingInfo;
  meetings.push({ groupId, info });
  const message = `${session.user.name} invites you: ${info.descr}, ${info.meetingDate}`;
  // The inviter may be among the participants, but is not told of his own invitation.
  for (const { ptId } of info.participant)
    if (ptId !== session.user.code) notify(suite.company, ptId, session.user.code, message, `SOC.${groupId}`);
  return 'Success';
}

/** Page with the comments on a transaction, and a box for a new one. */
function drawComments({ suite: { company }, get }: SessionCall): Reply {
  // Comments on a transaction hang on a text like "sales_order/17". The form below sends the same
  // text as REF_ID, so that new comments are found here again.
  const parent = `${get('OBJ_NAME')}/${get('TRAN_ID')}`;
  // Names and texts come from users and go into HTML, so both are escaped. At most the comments 1
  // to 100 are asked for.
  const rows = listComments(company, parent, 1, 100).CMTS.map(
    ({ ON, TX }) => `<p><b>${escapeHtml(ON)}</b><br>${escapeHtml(readCommentText(TX))}</p>`,
  );
  const hidden = Object.entries({ action: 'MAKE_COMMENT', REF_SER: get('REF_SER'), REF_ID: parent }).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
  );
  // The page's script sends the form itself and then reloads, which shows the new comment. Without
  // `preventDefault` the browser would submit the form to the page's own address as well.
  const body = `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
    <title>Comments</title><style>body{margin:16px;font:16px/1.5 sans-serif}textarea{width:100%;font:inherit}
    button{min-height:44px;padding:0 16px}</style><form>${hidden.join('')}<textarea name="COMMENT_TEXT" required
    maxlength="1000" aria-label="Write a comment" placeholder="Write a comment..."></textarea><button>Post</button></form>
    ${rows.join('') || '<p>Nobody has said anything yet.</p>'}<script>document.forms[0].onsubmit = async (event) => {
    event.preventDefault();
    const answer = await fetch('/tarvex/${socialServlet}', { method: 'POST', body: new URLSearchParams(new FormData(event.target)) });
    if (answer.ok) location.reload();
    };</script></html>`;
  return { type: 'text/html', body };
}

export const conversations: Conversation[] = [
  { path: 'webqxt/jsp/VeltoTransComments.jsp', answer: drawComments },
  { path: socialServlet, action: 'SESS_MEETING', answer: invite },
  {
    path: meetingServlet,
    action: 'meeting_list',
    answer: ({ suite, get }) => {
      // The group's id arrives in the parameter "Data".
      const ofGroup = socialOf(suite.company).meetings.filter(({ groupId }) => groupId === get('Data'));
      return JSON.stringify({ MEETINGS: ofGroup.map(({ info }) => info) });
    },
  },
  { path: taggingServlet, answer: answerMarks },
  { path: documentServlet, action: 'STORE_ANNOT_DATA', answer: () => 'Success' },
  {
    path: groupServlet,
    // JSON.stringify leaves out fields that are undefined, so the groups go out without their
    // members; GET_GROUP_MEMBERS answers those.
    answer: ({ suite, session }) =>
      JSON.stringify({
        GROUPS: groupsOf(suite.company, session.user).map((group) => ({ ...group, members: undefined })),
      }),
  },
  {
    path: groupServlet,
    action: 'GET_GROUP_MEMBERS',
    answer: inGroup((call, groupId) => {
      // A user's space has no group entry and answers an empty list. The flag is "A" for members
      // who have accepted and "P" for the others.
      const MEMBERS = (findGroup(call, groupId)?.members ?? []).map(({ id, name, kind, accepted }) => ({
        MEMBER_NAME: name,
        MEMBER_ID: id,
        MEMBER_TYPE: kind,
        RESP_FLAG: accepted ? 'A' : 'P',
      }));
      return JSON.stringify({ MEMBERS });
    }),
  },
  {
    path: postServlet,
    action: 'GET_POSTS_BETWEEN',
    answer: inGroup((call, groupId) => {
      // An invited user accepts by reading the group's posts.
      for (const member of findGroup(call, groupId)?.members ?? [])
        if (member.id === call.session.user.code) member.accepted = true;
      // FROM counts from 1: FROM 11 with RANGE 10 becomes slice(10, 20), the eleventh to the
      // twentieth post.
      const from = Number(call.get('FROM')) - 1;
      const posts = postsIn(call, groupId).slice(from, from + Number(call.get('RANGE')));
      return JSON.stringify({ POSTS: posts.map((post) => postWithComments(call.suite.company, post)) });
    }),
  },
  {
    path: postServlet,
    action: 'GET_NEW_POSTS',
    answer: inGroup((call, groupId) => {
      const posts = postsIn(call, groupId);
      // With the last known post at index 3, slice(0, 13) answers the three before it, the post
      // itself and nine after it. An unknown id gives -1 and so the first nine posts.
      const last = posts.findIndex(({ postId }) => postId === call.get('LAST_POST_ID'));
      return JSON.stringify({
        POSTS: posts.slice(0, last + 10).map((post) => postWithComments(call.suite.company, post)),
      });
    }),
  },
  {
    path: postServlet,
    action: 'GET_COLLAB_CONTENTS_LIST',
    answer({ suite }) {
      const presented = documentsOf(suite.company).documents.filter(({ entry }) => entry.docType === 'Presentation');
      return JSON.stringify({ CONTENTS: presented.map(({ entry: { id, fileType: type } }) => ({ id, type })) });
    },
  },
  { path: postServlet, action: 'SAVE_POST', answer: savePost },
  {
    path: postServlet,
    action: 'DELETE_COLLAB_POST',
    answer({ suite, session, get }) {
      const post = socialOf(suite.company).posts.find(({ postId }) => postId === get('POST_ID'));
      // An unknown id gives no owner and is refused as well, so the post exists from here on.
      if (post?.owner !== session.user.code) return refuse('Only its author may delete a post.');
      // The post stays in the list with this mark, by which `makeComment` refuses new comments on
      // it.
      post.isDeleted = true;
      return 'Success';
    },
  },
  {
    path: socialServlet,
    action: 'GET_COMMENTS',
    answer: forReaders('REF_ID', ({ suite, get }) =>
      JSON.stringify(listComments(suite.company, get('REF_ID'), Number(get('START')), Number(get('END')))),
    ),
  },
  { path: socialServlet, action: 'MAKE_COMMENT', answer: forReaders('REF_ID', makeComment) },
  {
    path: socialServlet,
    action: 'GET_REACTIONS_DATA',
    answer: forReaders('POST_ID', ({ suite, get }) => JSON.stringify(reactionsOf(suite.company, get('POST_ID')))),
  },
  { path: socialServlet, action: 'REACTION', answer: react('REACTION_ID') },
  { path: socialServlet, action: 'Update_ReactionData', answer: react('NEW_REACTION_ID') },
  { path: socialServlet, action: 'Delete_Reaction', answer: react(null) },
  { path: socialServlet, action: 'SEARCH_IN_UCG', answer: listEntities },
  { path: socialServlet, action: 'CREATE_GROUP', answer: saveGroup },
  { path: socialServlet, action: 'UPDATE_GROUP', answer: saveGroup },
  { path: socialServlet, action: 'GET_CIRCLE', answer: listCircle },
  { path: socialServlet, action: 'ADD_CIRCLE', answer: addCircle },
  { path: socialServlet, action: 'UPDATE_CIRCLE', answer: updateCircle },
  { path: socialServlet, action: 'Share', answer: share },
  {
    path: socialServlet,
    action: 'GET_MESSAGES',
    // `filter` returns a new array, so `reverse` puts the latest share first without changing the
    // stored list.
    answer: ({ suite, session }) =>
      JSON.stringify(
        socialOf(suite.company)
          .sent.filter(({ from }) => from === session.user.code)
          .reverse(),
      ),
  },
  {
    path: notificationServlet,
    action: 'GET_NOTIFICATION_LOG',
    answer: (call) => writeNotifications(notificationsOf(call).reverse()),
  },
  {
    path: notificationServlet,
    action: 'UPDATE_NOTIFICATION_LOG_STATUS',
    answer(call) {
      const readIds = call.get('msgIds').split(',');
      const social = socialOf(call.suite.company);
      // Only the user's own notifications get into the set, so ids of other people's in `msgIds`
      // have no effect.
      const readNotifications = new Set(notificationsOf(call).filter(({ msg_id }) => readIds.includes(msg_id)));
      // Read notifications are removed and not flagged, so GET_NOTIFICATION_LOG answers just the
      // unread ones.
      social.notifications = social.notifications.filter((one) => !readNotifications.has(one));
      return 'Success';
    },
  },
];
