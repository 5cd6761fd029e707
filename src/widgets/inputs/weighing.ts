import { checkNull, cleanNumber, plainAlert } from '../../base/index.ts';
import { readWeighingData, readWeighingSettings, type WeighingSettings } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite, suiteAddress, tellFailure } from '../../net/index.ts';
import './inputs.css';

const pauseBetweenReadings = 1000;

/** Most decimals of a typed weight. */
const decimals = 6;

/** Shows the weight from a weighing machine. While the machine has no stable weight, the user can type one. */
export class WeighingScale extends Widget {
  /** The last reading: names and values, the weight first. */
  data: ReadonlyMap<string, string> = new Map();
  private readonly weight = h('input', { class: 'scanboxinput', inputmode: 'decimal', autocomplete: 'off' });
  private typed = '';
  /** Ends the pause between two readings. */
  private goOn = () => {};
  private reading = new AbortController();
  private isWaiting = false;

  constructor() {
    super(h('div', { class: 'scanWeighing' }));
    this.onDispose(() => this.reading.abort());
    this.weight.addEventListener('change', () => this.take());
    this.weight.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.take();
    });
  }

  private take(): void {
    this.typed = cleanNumber(this.weight.value, decimals);
    if (this.typed) this.goOn();
  }

  clear(): void {
    this.reading.abort();
    this.typed = '';
    this.isWaiting = false;
    this.data = new Map();
    this.weight.value = '';
    this.element.replaceChildren();
  }

  /** Stops waiting for the machine. A scan while it gives no weight means that the user wants another machine. */
  stopWaiting(): void {
    if (this.isWaiting) this.clear();
  }

  /** Reads the machine of that code. True when the form may go on: with a weight, or without a machine. */
  async readFromMachine(machineCode: string): Promise<boolean> {
    this.clear();
    const { signal } = (this.reading = new AbortController());
    const code = checkNull(machineCode);
    if (!code) return true;
    try {
      const parameters = { ACTION: 'GET_WEIGH_METADATA', mc_code: code };
      const told = await askSuite({ servlet: 'RIAWizardHandlerServlet', parameters, quiet: true, signal });
      const settings = readWeighingSettings(told);
      this.element.replaceChildren(h('label', {}, settings.label, ' ', this.weight));
      return await this.fetchWeighingData(settings, code, signal);
    } catch (error) {
      if (!signal.aborted) tellFailure(error, 'readFromMachine RequestException : ');
      return false;
    }
  }

  /** Asks until the machine has come to rest. */
  private async fetchWeighingData(settings: WeighingSettings, code: string, signal: AbortSignal): Promise<boolean> {
    const { dataUrl, separator } = settings;
    const address = suiteAddress(dataUrl, { MC_CODE: code, RESPONSE_SEP: separator });
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    this.weight.disabled = true;
    for (;;) {
      // The machine is no part of the suite: it gets no session.
      const answer = await fetch(address, { method: 'POST', credentials: 'omit', headers, signal });
      const text = (await answer.text()).trim();
      if (answer.status !== 200 || text.includes('TELNET_MESSAGE')) {
        plainAlert(answer.status === 200 ? text.replaceAll('_', '') : 'Server is down!');
        return false;
      }
      this.isWaiting = text === '';
      if (text) {
        this.weight.disabled = true;
        this.data = readWeighingData(text, separator);
        this.weight.value = [...this.data.values()][0] ?? '';
        return true;
      }
      this.weight.placeholder = 'Weighing in Progress...';
      this.weight.disabled = false;
      await new Promise<void>((resolve) => {
        this.goOn = resolve;
        setTimeout(resolve, pauseBetweenReadings);
      });
      signal.throwIfAborted();
      if (!this.typed) continue;
      this.isWaiting = false;
      this.weight.disabled = true;
      this.data = readWeighingData(this.typed, '');
      return true;
    }
  }
}
