import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { mdiMicrophone, mdiMicrophoneOff } from '@mdi/js';
import { messageOf, writeLog } from '../../../base/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { page } from '../../core/page.ts';
import { VXQIntentService } from './intent-service.ts';
import { TouchClickDirective } from './touch-click.ts';

/** Milliseconds for which the animation of a stopped microphone is shown. */
const stoppedDuration = 3000;
/** Milliseconds before a busy recogniser is started again. */
const retryDelay = 4000;
/** Seconds of silence after which the microphone stops. */
const silenceLimit = 30;

/** The microphone button of the assistant. It is shown on devices that can recognise speech. */
@Component({
  selector: 'vxq-speech-listener',
  imports: [IconComponent, TouchClickDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (hasSpeech()) {
      <button
        type="button"
        class="qv-icon-button"
        touch-click
        [attr.aria-label]="isListening() ? 'Stop listening' : 'Speak'"
        [attr.aria-pressed]="isListening()"
        (onTouchClick)="toggle()"
      >
        <qv-icon [path]="isListening() ? off : on" />
      </button>
    }
  `,
})
export class SpeechListenerComponent implements OnInit {
  /** Id of the assistant's instance. */
  readonly targetId = input.required<string>();
  /** Whether the animation of the listening microphone shows, and that of the stopped one. */
  readonly listenAnimation = output<boolean>();
  readonly stopAnimation = output<boolean>();
  /** Placeholder for the field for sentences. */
  readonly placeholder = output<string>();
  /** True while the device listens, so that the field cannot be typed in. */
  readonly isIntentInputProtected = output<boolean>();
  /** The recognised sentence. */
  readonly intentInput = output<string>();
  /** Asks to send the recognised sentence. */
  readonly onInvokeEnter = output<void>();

  /** True until an intent is chosen. Then a busy recogniser is not started again. */
  isRecording = true;
  /** The last values of `listenAnimation` and `stopAnimation`. */
  listenAnimationFlag = false;
  stopAnimationFlag = false;
  /** True while the recogniser of an iPhone is busy. */
  iOSBusyError = false;
  readonly hasSpeech = signal(false);
  protected readonly isListening = signal(false);
  protected readonly on = mdiMicrophone;
  protected readonly off = mdiMicrophoneOff;

  private readonly service = inject(VXQIntentService);
  private readonly ending = inject(DestroyRef);
  /** Number of the current run of the recogniser. Results of earlier runs are dropped. */
  private currentRun = 0;
  private silenceTimer: ReturnType<typeof setInterval> | undefined;
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();

  constructor() {
    this.ending.onDestroy(() => {
      if (this.isListening()) this.stopRecogniser();
      clearInterval(this.silenceTimer);
      this.timers.forEach(clearTimeout);
    });
    effect(() => {
      if (!this.service.instance(this.targetId()).intentSelectionSubscr()) return;
      this.isRecording = false;
      if (!this.isListening()) return;
      this.stopRecogniser();
      this.reset();
    });
    effect(() => (this.iOSBusyError = this.service.instance(this.targetId()).iOSBusyError()));
  }

  ngOnInit(): void {
    const { settings, events } = this.service.instance(this.targetId());
    if (settings.isBrowser) return;
    void page.hasSpeech().then((has) => this.hasSpeech.set(has));
    this.ending.onDestroy(events.on('listen', () => void this.listen()));
  }

  protected toggle(): void {
    if (this.stopAnimationFlag) this.reset();
    if (this.isListening()) this.stopListeningCall('the user has pressed the button');
    else void this.listen();
  }

  async listen(): Promise<void> {
    if (this.isListening()) return;
    this.isRecording = true;
    const run = ++this.currentRun;
    this.isListening.set(true);
    this.showState(true, false, 'Listening…');
    this.isIntentInputProtected.emit(true);
    let seconds = 0;
    clearInterval(this.silenceTimer);
    this.silenceTimer = setInterval(() => {
      if (++seconds >= silenceLimit) this.stopListeningCall('nothing was heard');
    }, 1000);
    try {
      const text = (await page.listenToSpeech()).trim();
      if (run !== this.currentRun) return;
      // The user has pressed Send while he spoke: `callToOnInvokeEnter` sends the sentence.
      const isSentLater = this.stopAnimationFlag;
      if (text) this.intentInput.emit(text);
      if (isSentLater) return;
      this.reset();
      if (text) this.onInvokeEnter.emit();
    } catch (error) {
      if (run === this.currentRun) this.speechErrorHandler(messageOf(error));
    }
  }

  /** Stops the microphone, and shows the animation for that. */
  stopListeningCall(reason: string): void {
    writeLog(`The microphone stops: ${reason}`);
    // Results that come after this are dropped.
    this.currentRun++;
    this.showState(false, true, '');
    if (this.service.instance(this.targetId()).settings.osType === 'iOS') this.stopRecogniser();
    this.schedule(stoppedDuration, () => this.reset());
  }

  /** Stops listening, and sends the recognised sentence after a moment, in which the last words may still arrive. */
  callToOnInvokeEnter(): void {
    if (!this.listenAnimationFlag || this.stopAnimationFlag) return;
    this.showState(false, true, '');
    this.schedule(stoppedDuration, () => {
      this.currentRun++;
      this.reset();
      this.onInvokeEnter.emit();
    });
  }

  /** Handles an error of the recogniser. `error` is the recogniser's own message. */
  speechErrorHandler(error: string): void {
    const { iOSBusyError } = this.service.instance(this.targetId());
    if (error === 'RecognitionService_Busy') {
      this.stopAnimation.emit(false);
      this.placeholder.emit('Please wait...');
      this.stopRecogniser();
      this.isListening.set(false);
      clearInterval(this.silenceTimer);
      return this.schedule(retryDelay, () => (this.isRecording ? void this.listen() : this.reset()));
    }
    writeLog(`Nothing was heard: ${error}`);
    this.stopRecogniser();
    this.reset();
    this.placeholder.emit('I have heard nothing.');
    // Error 209 of an iPhone's recogniser begins its busy state, and error 203 ends it.
    if (error.includes('kAFAssistantErrorDomain Code=209')) iOSBusyError.set(true);
    else if (error.includes('kAFAssistantErrorDomain Code=203') && this.iOSBusyError) iOSBusyError.set(false);
  }

  private showState(isListening: boolean, hasStopped: boolean, placeholder: string): void {
    this.listenAnimationFlag = isListening;
    this.stopAnimationFlag = hasStopped;
    this.placeholder.emit(placeholder);
    this.listenAnimation.emit(isListening);
    this.stopAnimation.emit(hasStopped);
  }

  private reset(): void {
    clearInterval(this.silenceTimer);
    this.timers.forEach(clearTimeout);
    this.timers.clear();
    this.isListening.set(false);
    this.showState(false, false, '');
    this.isIntentInputProtected.emit(false);
  }

  private schedule(time: number, action: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      action();
    }, time);
    this.timers.add(timer);
  }

  private stopRecogniser(): void {
    this.currentRun++;
    page.stopListening().catch((error) => writeLog(`The recogniser does not stop: ${messageOf(error)}`));
  }
}
