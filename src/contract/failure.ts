/** An answer of the server. */
export interface Answer {
  status: number;
  text: string;
  /** Content of the answer, if the request asked for a file. */
  file?: Blob;
}

/** Tells the user that nobody knows whether a change was made. */
export const unclearOutcome = 'The change may have arrived: please look before you try again.';

/** Messages for the user, by the reason for which a request has failed. */
const messages = {
  /** No answer has come. */
  network: 'This functionality requires network connection. \nPlease connect and try again',
  /** A change was sent, and nothing tells whether the server has made it. */
  unclear: `The server has not answered. ${unclearOutcome}`,
  poor: 'Poor Network',
  gps: 'The position of this device is not known.',
  /** The server has ended the session, or another user has signed in. */
  session: 'Your session has ended. Please sign in again.',
  /** The answer reports errors. Their own messages replace this text if they have any. */
  errors: 'The server has refused this.',
  /** The server has failed, or a network has answered with a page of its own. */
  answer: 'The server has not answered. Please try again.',
};
export type FailureReason = keyof typeof messages;

/** Thrown when a request to the suite gets no usable answer. */
export class SuiteFailure extends Error {
  /** Whether the user knows of the failure: he has seen a message, or has cancelled the request himself. */
  readonly isKnown: boolean;
  /** The answer that could not be used. */
  readonly answer?: Answer;

  /**
   * `words` is the message for a user who doesn't know of the failure yet. True stands for the message of the reason.
   */
  constructor(
    readonly reason: FailureReason,
    { words, answer }: { words?: string | true; answer?: Answer } = {},
  ) {
    super(typeof words === 'string' ? words : messages[reason]);
    this.isKnown = words === undefined;
    this.answer = answer;
  }
}
