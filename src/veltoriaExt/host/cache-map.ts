import { deviceValue, type DeviceValue } from '../../storage/index.ts';

/** One JSON object of web storage. A change that cannot be stored leaves it as it was, and gives false. */
export class OfflineCacheHandler<Value> {
  private readonly stored: DeviceValue;

  constructor(name: string) {
    this.stored = deviceValue(name);
  }

  getAllData = (): Record<string, Value> => this.stored.json<Record<string, Value>>({});

  get(key: string): Value | null {
    const data = this.getAllData();
    return Object.hasOwn(data, key) ? data[key]! : null;
  }

  add(key: string, value: Value): Promise<boolean> {
    return this.stored.keep(JSON.stringify({ ...this.getAllData(), [key]: value }));
  }

  async remove(key: string): Promise<boolean> {
    const { [key]: removed, ...rest } = this.getAllData();
    return removed !== undefined && this.stored.keep(JSON.stringify(rest));
  }
}
