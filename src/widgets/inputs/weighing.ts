import { checkNull, cleanNumber } from '../../base/index.ts';
import { readWeighingData, readWeighingSettings, wizardServlet, type WeighingSettings } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite, suiteAddress, tellFailure } from '../../net/index.ts';
import './inputs.css';

/** In milliseconds. */
const pauseBetweenReadings = 1000;

/** Largest number of decimals in a typed weight. */
const decimals = 6;

/** Shows the weight from a weighing machine. While the machine has no stable weight, the user can type one. */
export class WeighingScale extends Widget {
  /** The last reading: names and values, the weight first. */
  data: ReadonlyMap<string, string> = new Map();
  private readonly weightBox = h('input', { class: 'scanboxinput', inputmode: 'decimal', autocomplete: 'off' });
  private typedWeight = '';
  /** Ends the pause between two readings. */
  private endPause = () => {};
  /** Stops the running reading. */
  private stopper = new AbortController();
  private readonly stopButton = h('button', { type: 'button', class: 'chip', onclick: () => this.clear() }, 'Stop');

  constructor() {
    super(h('div', { class: 'scanWeighing' }));
    this.onDispose(() => this.stopper.abort());
    this.weightBox.addEventListener('change', () => this.readTypedWeight());
    this.weightBox.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.readTypedWeight();
    });
  }

  private readTypedWeight(): void {
    this.typedWeight = cleanNumber(this.weightBox.value, decimals);
    if (this.typedWeight) this.endPause();
  }

  clear(): void {
    this.stopper.abort();
    this.endPause();
    this.typedWeight = '';
    this.data = new Map();
    this.weightBox.value = '';
    this.element.replaceChildren();
  }

  /**
   * Reads the weight from a machine. True if there is a weight, or if `machineCode` is empty and none is needed. False
   * without a message when the user stops the reading.
   */
  async readFromMachine(machineCode: string, showFailure = tellFailure): Promise<boolean> {
    this.clear();
    const { signal } = (this.stopper = new AbortController());
    const code = checkNull(machineCode);
    if (!code) return true;
    try {
      const parameters = { ACTION: 'GET_WEIGH_METADATA', mc_code: code };
      const options = { method: 'POST', isRepeatable: true, quiet: true, signal } as const;
      const metadata = await askSuite({ servlet: wizardServlet, parameters, ...options });
      const settings = readWeighingSettings(metadata);
      this.element.replaceChildren(h('label', {}, settings.label, ' ', this.weightBox), this.stopButton);
      const problem = await this.fetchWeighingData(settings, code, signal);
      this.stopButton.remove();
      if (problem) showFailure(new Error(problem));
      return !problem;
    } catch (error) {
      if (signal.aborted) return false;
      this.stopButton.remove();
      showFailure(error, 'readFromMachine RequestException : ');
      return false;
    }
  }

  /** Asks the machine until it has a stable weight, or the user has typed one. Returns the machine's error, if any. */
  private async fetchWeighingData(settings: WeighingSettings, code: string, signal: AbortSignal): Promise<string> {
    const { dataUrl, separator } = settings;
    const address = suiteAddress(dataUrl, { MC_CODE: code, RESPONSE_SEP: separator });
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    this.weightBox.disabled = true;
    for (;;) {
      // The machine is no part of the suite, so the request has no session cookie.
      const answer = await fetch(address, { method: 'POST', credentials: 'omit', headers, signal });
      const text = (await answer.text()).trim();
      if (answer.status !== 200) return 'Server is down!';
      // The line to the machine reports an error.
      if (text.includes('TELNET_MESSAGE')) return text.replaceAll('_', '');
      if (text) {
        this.weightBox.disabled = true;
        this.data = readWeighingData(text, separator);
        this.weightBox.value = [...this.data.values()][0] ?? '';
        return '';
      }
      this.weightBox.placeholder = 'Weighing in Progress...';
      this.weightBox.disabled = false;
      await new Promise<void>((resolve) => {
        this.endPause = resolve;
        setTimeout(resolve, pauseBetweenReadings);
      });
      signal.throwIfAborted();
      if (!this.typedWeight) continue;
      this.weightBox.disabled = true;
      this.data = readWeighingData(this.typedWeight, '');
      return '';
    }
  }
}
