import { deviceValue, type DeviceValue } from '../../storage/index.ts';

/** One JSON object in web storage. A change resolves to false if it cannot be stored; the object is then unchanged. */
export class OfflineCacheHandler<Value> {
  private readonly storedJson: DeviceValue;

  constructor(name: string) {
    this.storedJson = deviceValue(name);
  }

  getAllData = (): Record<string, Value> => this.storedJson.json<Record<string, Value>>({});

  get(key: string): Value | null {
    const data = this.getAllData();
    return Object.hasOwn(data, key) ? data[key]! : null;
  }

  add(key: string, value: Value): Promise<boolean> {
    return this.storedJson.keep(JSON.stringify({ ...this.getAllData(), [key]: value }));
  }

  async remove(key: string): Promise<boolean> {
    const { [key]: removed, ...rest } = this.getAllData();
    return removed !== undefined && this.storedJson.keep(JSON.stringify(rest));
  }
}
