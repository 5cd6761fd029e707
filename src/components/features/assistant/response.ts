import { signal } from '@angular/core';
import { nullToEmpty } from '../../../base/index.ts';
import type { IntentResponse } from '../../../contract/index.ts';

interface Content {
  response: string | readonly object[];
  template: string;
  modelName: string;
  isWaiting: boolean;
  /** Message for the user if the request has failed. */
  failure: string;
}

/** Sender of the assistant's own messages. */
export const assistantName = 'tessel';

/** A message of the conversation. The assistant's message is created with the request, and filled with the answer. */
export class VXQResponse {
  readonly time = Date.now();
  private readonly content;
  /** Sends the request of this message again. */
  retry: (() => void) | null = null;

  constructor(
    readonly sentBy: string,
    response: Content['response'],
    isWaiting = false,
    template = '',
    modelName = '',
  ) {
    this.content = signal<Content>({ response, isWaiting, template, modelName, failure: '' });
  }

  get response(): Content['response'] {
    return this.content().response;
  }
  get isWaiting(): boolean {
    return this.content().isWaiting;
  }
  get template(): string {
    return this.content().template;
  }
  get modelName(): string {
    return this.content().modelName;
  }
  get failure(): string {
    return this.content().failure;
  }

  setWaiting(isWaiting: boolean): void {
    this.content.update((content) => ({ ...content, isWaiting, failure: '' }));
  }

  /** Shows the parts of an answer. Those that are missing or null are empty. */
  setTemplateResponse({ response, template, modelName }: Partial<IntentResponse>): void {
    this.content.update((content) => ({
      ...content,
      response: Array.isArray(response) ? response : nullToEmpty(response),
      template: nullToEmpty(template),
      modelName: nullToEmpty(modelName),
    }));
  }

  fail(failure: string): void {
    this.content.update((content) => ({ ...content, isWaiting: false, failure }));
  }
}
