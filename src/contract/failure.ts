/** An answer of the server. */
export interface Answer {
  status: number;
  text: string;
  /** Content of the answer, if the request asked for a file. */
  file?: Blob;
}

/** The reasons for which a request fails, each with what the user is told. */
const messages = {
  /** No answer has come. */
  network: 'This functionality requires network connection. \nPlease connect and try again',
  poor: 'Poor Network',
  gps: 'The position of this device is not known.',
  /** The server has ended the session, or another user has signed in. */
  session: 'Your session has ended. Please sign in again.',
  /** The answer reports errors, which mostly take the place of this text. */
  errors: 'The server has refused this.',
  /** The server has failed, or a network has answered with a page of its own. */
  answer: 'The server has not answered. Please try again.',
};
export type FailureReason = keyof typeof messages;

/** The server has given no answer that can be used. */
export class SuiteFailure extends Error {
  /** Whether the user knows of the failure: he has been told, or has ended the request himself. */
  readonly isKnown: boolean;
  /** The answer that could not be used. */
  readonly answer?: Answer;

  /** `words` are for a user who doesn't know of the failure yet; true takes those of the reason. */
  constructor(
    readonly reason: FailureReason,
    { words, answer }: { words?: string | true; answer?: Answer } = {},
  ) {
    super(typeof words === 'string' ? words : messages[reason]);
    this.isKnown = words === undefined;
    this.answer = answer;
  }
}
