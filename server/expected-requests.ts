/*
 * Checks a request against a table of the requests that the suite accepts, and puts into words
 * what is wrong with it. The table is plain text with one request on a line; when the module
 * loads, each line is parsed into an entry of `byAction`. `findFault` builds the same kind of key
 * from a request, looks up the entry and gathers all deviations in one sentence: missing
 * parameters, unknown ones, another spelling, a wrong method. Nothing changes the entries after
 * loading, so calls do not affect each other.
 */
import { longestAddress } from '../src/contract/index.ts';

/**
 * Requests as the suite's own server takes them: the method ("*" for any), the servlet, the action with the spelling of
 * its parameter ("-" without an action), and the parameters that must be there, even if they are empty. Those in
 * brackets may be missing. Others are refused, unless the line ends in "…": a client must not agree on them with the
 * stand-in alone. A request of a servlet and action that is not listed may have any form.
 */
const requests = `
GET  InstanceRemoveServlet ACTION=LOGOUT [BATTERY_STATUS]
GET  AuthenticateServlet action=UPDATE_ACTIVE_STATUS USER_ID DEVICE_ID
POST AuthenticateServlet action=MVLOGIN USER PASSWORD isSHA256Appld conApplNm …
POST AuthenticateServlet action=VERIFY_USER_DEVICE DEVICE_VER_CODE USER PASSWORD isSHA256Appld conApplNm ACTIVE DEVICEID …
POST AuthenticateServlet action=CANCEL_DEVICE_VREFN USER PASSWORD isSHA256Appld conApplNm ACTIVE DEVICEID …
GET  AuthenticateServlet action=REMOVE_MOBILE_SESSION mobileSessionId
POST AuthenticateServlet action=FORGOTPASSWORD USER EDITOR [APP_HASH]
POST AuthenticateServlet action=CHANGE_PASSWD USER NEW_PASSWD newPwdSHA256 …
POST jsp/UpdateUserDevice.jsp - DETAIL_XML USER_CODE REMOTE_HOST
GET  WebQXTAuthenticateServlet ACTION=GET_SITES userId userLevel FORM_NO
GET  WebQXTAuthenticateServlet ACTION=SET_SELECTED_SITE_CODE userId selectedSiteCode selectedSiteDescr selectedProfileId
GET  WebQXTAuthenticateServlet - APPNAME flag
GET  WelcomeMsgServlet action=GETDISPLAYDETAILS displayName description
GET  WelcomeMsgServlet action=GET_SERVER_INFO
GET  MVeltoFavouriteServlet ACTION=FAVOURITE APPL_NAME LOGIN_MODE
GET  MVeltoFavouriteServlet ACTION=UPDATE OBJ_NAME UPDATE_FLAG APPL_NAME LOGIN_MODE
POST WEBQXTRIARequestHandlerServlet ACTION=GET_APPL_MST_INFO
GET  WEBQXTRIARequestHandlerServlet ACTION=OBJ_QXT2MENU_DETAILS OBJ_NAME
GET  WEBQXTRIARequestHandlerServlet ACTION=OBJ_DETAILS OBJ_NAME PAGE_CTX [OBJ_TYPE]
GET  WEBQXTRIARequestHandlerServlet ACTION=XML_DATA_HDR_LIST OBJ_NAME ADV_QRY ARG_NAMES ARG_TYPES ARG_VALUES SEARCH_PARAM [CURR_ROW_NUM UPTO_ROW_NUM]
GET  WEBQXTRIARequestHandlerServlet ACTION=SEARCH_HISTORY OBJ_NAME SEARCH_STRING SEARCH_CONTEXT
GET  WEBQXTRIARequestHandlerServlet ACTION=SEARCH_TOP OBJ_NAME SEARCH_CONTEXT
GET  WEBQXTRIARequestHandlerServlet ACTION=SAVE_FILTER OBJ_NAME FILTER_NAME DEFAULT_OPT FILTER_STR
GET  WEBQXTRIARequestHandlerServlet ACTION=DELETE_FILTER OBJ_NAME FILTER_STR
POST WEBQXTRIARequestHandlerServlet ACTION=GET_TAG_DTL OBJ_NAME USER_ID dummyInt
POST WEBQXTRIARequestHandlerServlet ACTION=ADD_QUICK_FLTR_DTL OBJ_NAME USER_ID FILTER_NAME EXPR_VALUE FILTER_TYPE FILTER_GUI FORM_NO DEFAULT_OPT dummyInt
POST WEBQXTRIARequestHandlerServlet ACTION=REMOVE_QUICK_FLTR_DTL OBJ_NAME USER_ID FILTER_NAME FORM_NO
POST WEBQXTRIARequestHandlerServlet ACTION=UPD_QUICK_FLTR_OPT_DTL OBJ_NAME USER_ID FILTER_NAME FORM_NO FILTER_VALS
POST WEBQXTRIARequestHandlerServlet ACTION=UPDATE_USER_TAG_SETTING OBJ_NAME TAG_DTL USER_ID dummyInt
POST WEBQXTRIARequestHandlerServlet ACTION=GET_ALL_TAG_DTL USER_ID ANG_COMP dummyInt
POST WEBQXTRIARequestHandlerServlet ACTION=GET_REF_SER_TAG_DTL REF_SER USER_ID dummyInt
GET  WEBQXTRIARequestHandlerServlet ACTION=STORE_GPSTRACKING_RECORDS RESULT DEVICEID UPDATE_SOURCE
GET  WEBQXTRIARequestHandlerServlet ACTION=SEARCH_FOLLOW_UP_ACTIONS OBJ_NAME
GET  WEBQXTRIARequestHandlerServlet ACTION=OBJNAME_LIST OBJ_NAME
GET  WEBQXTRIARequestHandlerServlet ACTION=EMAIL_FORMAT JSON_DATA FORMAT_CODE
GET  WEBQXTRIARequestHandlerServlet ACTION=SMS_FORMAT JSON_DATA FORMAT_CODE
GET  RIAWizardHandlerServlet ACTION=EXPLORER APPL_NAME IS_MOBILE
POST RIAWizardHandlerServlet ACTION=CALL_LOG_DATA RESULT
GET  RIAWizardHandlerServlet ACTION=OBJ_FORMS_DET_N_BUTTON_INFO OBJ_NAME FORM_NO
GET  RIAWizardHandlerServlet ACTION=OBJ_METADATA OBJ_NAME FORM_NO PROFILEID TAB_TYPE EDITOR [FORM_NAME]
GET  RIAWizardHandlerServlet ACTION=OBJ_POPHELPINFO_ALL OBJ_NAME OBJ_TYPE [PKVLAUE EDIT_FLAG]
GET  RIAWizardHandlerServlet ACTION=OBJ_POPHELPINFO_ALL_X OBJ_NAME OBJ_TYPE [PKVLAUE EDIT_FLAG]
GET  RIAWizardHandlerServlet ACTION=OBJ_ITEMCHANGE_DET OBJ_NAME [FORM_NO DETAIL_DOM TRANS_DOM DOM_ID]
GET  RIAWizardHandlerServlet ACTION=OBJ_SUMMARY_XSL OBJ_NAME FORM_NO CALLER_INTERFACE
POST RIAWizardHandlerServlet ACTION=OBJ_POPHELP OBJ_NAME FORM_NO FIELD_NAME PARAMXML dummyInt [CALL_FROM PKVLAUE EDIT_FLAG SQL_INPUT OBJ_TYPE]
GET  RIAWizardHandlerServlet ACTION=AUTO_SEARCH_POPHELP OBJ_NAME FIELD_NAME SQL_INPUT EDITOR_ID FORM_NO PARAMXML PKVLAUE EDIT_FLAG …
POST RIAWizardHandlerServlet ACTION=ITEM_CHANGE OBJ_NAME FORM_NO FIELD_NAME EDITOR_ID DOM_ID DETAIL_XML dummyInt
POST RIAWizardHandlerServlet ACTION=VALIDATE OBJ_NAME FORM_NO EDITOR_ID EDITOR DETAIL_XML dummyInt [RECALCULATE_TAX]
POST RIAWizardHandlerServlet ACTION=DESELECT OBJ_NAME FORM_NO EDITOR_ID EDITOR DETAIL_XML dummyInt
GET  RIAWizardHandlerServlet ACTION=CREATE_WIZARD_BEAN OBJ_NAME FORM_NO EDITOR_ID ALL_FORM_XML NO_OF_FORMS
POST RIAWizardHandlerServlet ACTION=BLANK_DOM_FOR_ADD OBJ_NAME FORM_NO FORM_TYPE LAST_DOM_ID EDITOR_ID …
POST RIAWizardHandlerServlet ACTION=finish OBJ_NAME FORM_NO FORM_TYPE EDITOR_ID isAttachMandatory …
POST RIAWizardHandlerServlet ACTION=GET_WEIGH_METADATA mc_code
POST RIAWizardHandlerServlet ACTION=UPLOAD_DOCUMENT OBJ_NAME EDITOR_ID …
GET  VeltoEditorHandlerServlet ACTION=POPULATE_ATTACHMENT_DATA OBJ_NAME EDIT_FLAG FORM_NO XML_DATA EDITOR_ID CORE_MDL_ID
POST VeltoEditorHandlerServlet ACTION=GET_TAXENV_DESCRIPTION OBJ_NAME TAX_ENV
POST SummaryServlet ACTION=GET_SUMMARY_XML PK_VALUES OBJ_NAME SUM_RESPONSE CALLER_INTERFACE
POST WebQXTProcessServlet ACTION=post_item_change OBJ_NAME FORM_NO DETAIL_DOM TRANS_DOM isGWTProcess EDITORID dummyInt
POST WebQXTStatelessItemChangeServlet ACTION=post_item_change OBJ_NAME FORM_NO EDITOR_ID DETAIL_DOM TRANS_DOM DOM_ID dummyInt
POST WebQXTServiceHandlerServlet2 - SERVICE_HANDLER SERVICE_CODE OBJ_NAME REF_ID COMP_TYPE COMP_NAME METHOD_NAME CHG_STR TITLE isDecode PK_FLD_NAMES ACTION_CHAR ACTION_ID dummyInt [CORE_MDL_ID INTERFACE]
POST WebQXTRequestHandlerServlet ACTION=SET_USER_PREF OBJ_NAME PREF_NAME PREF_VAL PREF_VAL_TYPE
POST WebQXTRequestHandlerServlet ACTION=OBJ_POPHELP OBJ_NAME FORM_NO FIELD_NAME PARAMXML dummyInt [PKVLAUE EDIT_FLAG]
POST WebQXTRequestHandlerServlet ACTION=USER_ACTION UPDATE_FLAG FORM_NO PAGE_CONTEXT OBJ_NAME SERVICE_HANDLER EVENT_CODE COMP_TYPE COMP_NAME METHOD_NAME REF_ID EDITOR_ID CHG_STR INTERFACE dummyInt
POST WebQXTRequestHandlerServlet ACTION=USER_ACTION_SET_DATA PAGE_CONTEXT OBJ_NAME SERVICE_HANDLER EVENT_CODE COMP_TYPE COMP_NAME METHOD_NAME REF_ID EDITOR_ID CHG_STR INTERFACE dummyInt
GET  WebQXTRequestHandlerServlet ACTION=XSD_METADATA OBJ_NAME PROFILEID
POST WebQXTRequestHandlerServlet ACTION=VIEW_REPORT OBJ_NAME PROFILEID isConfirmReprint DEVICE_TYPE dummyInt …
GET  WebQXTSignAjaxDataServlet ACTION=TABLE ROLES SIGNSTATUS APPL_NAME …
GET  TransLinkDataServlet - OBJNAME REFSER REFID
POST ScanLookupServlet - TABLE FIELD RETFIELD RET_COL VALUE
POST RIADataSyncServlet ACTION=DOWNLOAD_DATAMODELS APPL_NAME IS_MOBILE DATA_MODEL_NAME SCOPE_PARAMS dummyInt [RESPONSE_FORMAT]
POST RIADataSyncServlet ACTION=DATAMODEL_LOG APPL_NAME IS_MOBILE dummyInt
POST RIADataSyncServlet ACTION=UPDATE_DIRTY_DATAMODEL OBJ_NAME NO_OF_FORMS
*    WebQXTDocumentHandlerServlet ACTION=GET_DOCUMENT DOC_ID DOC_TYPE …
*    DocumentViewerServlet ACTION=GET_DOCUMENT DOC_ID DOC_TYPE …
POST WebQXTDocumentHandlerServlet ACTION=DOCUMENT_GET_DATA OBJ_NAME REF_SER REF_ID …
POST DocumentViewerServlet ACTION=DOCUMENT_GET_DATA OBJ_NAME REF_SER REF_ID …
POST WebQXTDocumentHandlerServlet ACTION=GET_ATT_CONFIG_DATA OBJ_NAME REF_SER REF_ID checkObjName …
POST WebQXTDocumentHandlerServlet ACTION=EXTRACT_SELECTED_DOCUMENT isStoreUserImg FILE_NAME REF_SER REF_ID OBJ_NAME DOCUMENT_TYPE FILE_TYPE FILE_TYPE11 …
POST WebQXTDocumentHandlerServlet ACTION=UPLOAD_PROFILE_IMG isStoreUserImg …
POST WebQXTDocumentHandlerServlet ACTION=UPLOAD_D0CMENT CAPTURE_IMAGE IMG_EXIST FILE_NAME REF_SER REF_ID OBJ_NAME DOCUMENT_TYPE FILE_TYPE DOC_LINK_OPT REF_DESCR …
POST WebQXTDocumentHandlerServlet ACTION=SAVE_TRAN_LIKN data
POST WebQXTDocumentHandlerServlet ACTION=SEND_PUSH_NOTIFICATION OBJ_NAME REF_ID REF_SER DOC_TYPE_ATTACH …
POST WebQXTDocumentHandlerServlet ACTION=REMOVE_ATTACHMENT DOC_ID OBJ_NAME REF_ID [REF_SER] …
POST WebQXTDocumentHandlerServlet ACTION=SAVE_USER_DOC DATA …
POST WebQXTDocumentHandlerServlet ACTION=SAVE_DOC_USAGE_DATA data
GET  WebQXTDocumentHandlerServlet ACTION=GET_DOC_USAGE_DATA DOC_IDS
GET  WebQXTDocumentHandlerServlet ACTION=GET_DOC_USAGE DOC_ID
GET  WebQXTDocumentHandlerServlet ACTION=STORE_ANNOT_DATA ANNOT_DATA DOC_ID
GET  WebQXTAttachmentServlet ACTION=GET_DOCUMENT DOC_ID DOC_TYPE …
GET  SocialComponentActionServlet action=SEARCH_IN_UCG filter Menu
POST SocialComponentActionServlet action=GET_COMMENTS REF_SER REF_ID START END IS_TOP_LEVEL
POST SocialComponentActionServlet action=MAKE_COMMENT OBJ_NAME REF_SER REF_ID COMMENT_TEXT
GET  SocialComponentActionServlet action=GET_REACTIONS_DATA POST_ID
GET  SocialComponentActionServlet action=REACTION POST_ID REACTION_ID
GET  SocialComponentActionServlet action=Update_ReactionData POST_ID PREV_REACTION_ID NEW_REACTION_ID
GET  SocialComponentActionServlet action=Delete_Reaction POST_ID REACTION_ID
GET  SocialComponentActionServlet action=CREATE_GROUP randomStr GROUP_DETAILS
GET  SocialComponentActionServlet action=UPDATE_GROUP GROUP_ID GRP_NAME ACCEPT_OPT randomStr GROUP_DETAILS
GET  SocialComponentActionServlet action=ADD_CIRCLE CIRCLE_DETAILS OBJ_NAME ACCEPT_OPT randomStr
GET  SocialComponentActionServlet action=UPDATE_CIRCLE CIRCLE_DETAILS ACCEPT_OPT CIRCLE_ID randomStr CIRCLE_NAME
GET  SocialComponentActionServlet action=Share postData groupSet postId postOwnerName noOfAttachment DocIds attachments Menu …
GET  SocialComponentActionServlet action=SESS_MEETING MEETING_INFO …
GET  SocialComponentActionServlet action=GET_MESSAGES USER_ID
GET  MeetingListServlet action=meeting_list Data userId
GET  CollabGetGroupsServlet ACTION=GET_GROUP_MEMBERS GROUP_ID
POST CollabGetGroupPostsServlet action=GET_POSTS_BETWEEN GROUP_ID FROM RANGE …
*    CollabGetGroupPostsServlet action=GET_NEW_POSTS GROUP_ID LAST_POST_ID …
POST CollabGetGroupPostsServlet action=DELETE_COLLAB_POST OBJ_NAME REF_SER DOC_ID POST_ID dummyInt
GET  CollabGetGroupPostsServlet action=GET_COLLAB_CONTENTS_LIST COLLAB_EXISTS
GET  NotificationServlet action=GET_NOTIFICATION_LOG OBJ_NAME OBJ_TYPE
GET  NotificationServlet action=UPDATE_NOTIFICATION_LOG_STATUS OBJ_NAME OBJ_TYPE msgIds
POST ParentMetaDataServlet - fileName
POST QCBatchExportPDFServlet - userID remark rptTitle imgNameList
GET  CalenderContolServlet ACTION=GET_ACTIONS calObjName [CalledFrm editorObjName]
GET  CalenderContolServlet ACTION=GET_BROW_DATA_DEF calObjName VIEW_MODE
POST CalenderContolServlet ACTION=GET_OBJNAME calObjName VIEW_MODE currDate eventDate …
POST CalenderContolServlet ACTION=GET_DATA calObjName VIEW_MODE month day …
POST CalenderContolServlet ACTION=SAVE_DATA calObjName VIEW_MODE id eventStartDate eventEndDate …
POST CalenderContolServlet ACTION=DEL_TRAN calObjName OBJ_NAME VIEW_MODE id pkValues …
POST SynchronizeCalendarDataServlet - filePath …
GET  VeltoSurveyServlet ACTION=GETSURVEY OBJ_NAME SURVEY_ID SURVEY_TYPE TRAN_ID_FROM EMP_CODE USER_ID FORMAT_XSL
POST VeltoSurveyServlet ACTION=SUBMIT ACCESSE_CODE EMP_CODE USER_ID SURVEY_ID SURVEY_TYPE TRAN_ID_FORM OBJ_NAME XML_STR dummyInt
GET  VeltoSurveyServlet ACTION=ASSESSEE_LIST OBJ_NAME SURVEY_ID
GET  VeltoSurveyServlet ACTION=ASSESSEE_INFO OBJ_NAME SURVEY_ID SURVEY_TYPE TRAN_ID_FORM EMP_CODE USER_ID FORMAT_XSL ASSESEE ASSESEE_CODE EFF_FROM VALID_UPTO DETAIL_DOM
POST VeltoSurveyServlet ACTION=SUBMIT_SUMMARY OBJ_NAME XML_STR dummyInt
GET  VeltoSurveyServlet ACTION=GET_SUMMARY OBJ_NAME LOGIN_CODE
POST VeltoSurveyServlet ACTION=SUBMIT_TRACK_STATUS OBJ_NAME XML_STR dummyInt
POST VeltoSurveyServlet ACTION=ONCHANGE_SPEC XML_STR
POST PopupDataServlet - OUTPUT_FORMAT FIELDNAME KEYSTRING CORE_MDL_ID OBJ_NAME …
GET  CollabDocMappingServlet - OBJ_NAME REF_ID
GET  UploadStatusServlet action=fromExcel from_date [obj_name]`;

/** Parameters that every request may have. */
const commonNames = [
  // The device and its user.
  'DEVICEUUID CURRENT_GEO_POS CURRENT_GEO_POS_NAME GEOPOS_ACCURACY dummyInt',
  'USER_ID conApplNm DEVICETYPE LOGIN_MODE',
  // References, by which a repeated save counts once.
  'randomStr EDITOR_ID OFFLINE_ID START_ID UPLOAD_ID PLAY_ID',
  // Saves a transaction in spite of the server's warnings.
  'FORCESAVE',
].flatMap((names) => names.split(' '));

/**
 * The key is the servlet and action in lower case. A request with wrong capitals therefore still
 * finds its line and can be told about them, instead of passing as one that is not listed. The
 * text is trimmed first because it begins with a line break, which would otherwise yield an entry
 * without a servlet. As in any Map, a second line with the same key would replace the first
 * without a warning, so each servlet and action needs a single line that holds all its parameters.
 */
const byAction = new Map(
  requests
    .trim()
    .split('\n')
    .map((line) => {
      // The first group runs up to the first "[" or "…" and holds what is required; the second
      // holds what is between the brackets. "GET  InstanceRemoveServlet ACTION=LOGOUT
      // [BATTERY_STATUS]" gives the part up to LOGOUT, and then BATTERY_STATUS. Without brackets
      // the second group is undefined and becomes the empty text. Brackets must stand before the
      // "…", since the match would stop at that sign and never reach them.
      const [, needed = '', optional = ''] = /^([^[…]*)(?:\[(.*)\])?/.exec(line) ?? [];
      // The columns are told apart by their order alone, and several spaces count as one, so the
      // table may be aligned freely. This is also why a line without an action needs its "-": if
      // it were left out, the first parameter would be taken for the action. For "POST
      // ScanLookupServlet - TABLE FIELD RETFIELD RET_COL VALUE" the action is "-" and five names
      // remain.
      const [method = '', path = '', action = '', ...names] = needed.trim().split(/\s+/);
      // Names of all parameters that the request may have; null if it may also have others.
      const known = line.endsWith('…') ? null : [...names, ...optional.split(' '), 'ACTION', 'action', ...commonNames];
      // Only the key is in lower case. The entry keeps the path and action as the table spells
      // them, because `findFault` compares the request with that spelling and quotes it in its
      // message. The line for the server's formats, for example, is found under "welcomemsgservlet
      // action=get_server_info", while its entry still says "WelcomeMsgServlet" and
      // "action=GET_SERVER_INFO".
      return [`${path} ${action}`.toLowerCase(), { method, path, action, names, known }];
    }),
);

/** Says what the suite's own server would not understand in a request; the empty text if it takes the request. */
export function findFault(method: string, path: string, parameters: URLSearchParams): string {
  // Servlets differ in whether they write this parameter in capitals or small letters, so both are
  // tried. If a request has both, the one in capitals decides. Any mixed form, such as "Action",
  // is not recognised, and the request is then treated as one without an action.
  const actionName = ['ACTION', 'action'].find((name) => parameters.has(name));
  // The text has the form of the table's third column, with the name of the parameter in front of
  // its value. That way the comparison further down also notices "action=" where the table has
  // "ACTION=". If the parameter is repeated, its first value counts.
  const action = actionName ? `${actionName}=${parameters.get(actionName)}` : '-';
  // The path must come as the table has it, with the servlet's name and no leading slash or
  // prefix. Otherwise no entry is found, and the request passes unchecked.
  const expected = byAction.get(`${path} ${action}`.toLowerCase());
  // An unlisted request counts as faultless, so an empty answer does not prove that the table
  // covers it. When a conversation gets a new action, its requests are checked only after a line
  // for it has been added.
  if (!expected) return '';
  // This is null for a line that ends in "…", which switches off the search for unknown names but
  // none of the other checks.
  const { known } = expected;
  // Only the presence of a name is tested, not its value. Names must match in their capitals too:
  // a request with "obj_name" in place of "OBJ_NAME" is reported as lacking the latter, and, if
  // the line is closed, also as having an unknown parameter.
  const faults = expected.names.filter((name) => !parameters.has(name)).map((name) => `lacks ${name}`);
  // The known names are those required, those in brackets, both spellings of the action parameter,
  // and the common ones. A parameter such as `EDITOR_ID` is therefore accepted everywhere, even
  // where the line does not mention it. A name that occurs twice in the request is also reported
  // twice, as `keys` returns it once for each value.
  const others = known ? [...parameters.keys()].filter((name) => !known.includes(name)) : [];
  // These follow the missing names, so a mistyped parameter shows up in both halves of the
  // message, first under the right name and then under the wrong one.
  faults.push(...others.map((name) => `has a parameter that the suite does not know (${name})`));
  // The lookup has ignored capitals, so they are the only difference that can be left here.
  // "action=GET_APPL_MST_INFO" finds its line, but the table has "ACTION=GET_APPL_MST_INFO", and
  // the request is faulted.
  if (`${path} ${action}` !== `${expected.path} ${expected.action}`) faults.push('is spelled differently');
  // A GET with a long address comes as a POST. The client measures it in another encoding, so this limit is lower.
  const isLong = expected.method === 'GET' && method === 'POST' && parameters.toString().length > longestAddress * 0.8;
  // "*" takes any method. A listed GET may arrive as a POST if its parameters, written as a query,
  // are longer than four fifths of the limit: with a limit of 1000 characters that would be from
  // 801 on. The exception works in one direction only, so a listed POST that arrives as a GET is
  // always a fault.
  if (expected.method !== '*' && expected.method !== method && !isLong) faults.push(`must be a ${expected.method}`);
  // All faults are joined, so that one run shows everything to be corrected. A search for the top
  // entries that sends only `OBJ_NAME` yields "WEBQXTRIARequestHandlerServlet ACTION=SEARCH_TOP:
  // the request lacks SEARCH_CONTEXT." The path and action are quoted from the table, which shows
  // the right spelling even when the request has another.
  return faults.length ? `${expected.path} ${expected.action}: the request ${faults.join(', ')}.` : '';
}
