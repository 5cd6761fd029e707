/**
 * Each conversation says by which method its requests are sent. Settled: a GET whose address would be longer than this
 * number of characters is sent as a POST, with the same parameters in its body, since servers refuse longer addresses.
 * This happens where a request carries what people have typed, or whole forms: `GROUP_DETAILS`, `CIRCLE_DETAILS`,
 * `postData`, `ANNOT_DATA`, `ALL_FORM_XML`, `XML_DATA`, `DETAIL_DOM`, `PARAMXML`, `ADV_QRY`.
 */
export const longestAddress = 6000;
