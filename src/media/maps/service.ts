import { buildQueryString } from '../../base/index.ts';
import { mapServices, readMapAnswer, writePlain, type Place, type Position, type Way } from '../../contract/index.ts';

type Service = keyof typeof mapServices;

/** Milliseconds after which a service counts as out of reach. */
const patience = 8000;

/** The services behind maps: pictures, places, addresses, heights and ways. All reject where there is no answer. */
export class MapService {
  /** Returns the address of a service. An address that the start page names comes first. */
  addressOf(service: Service): string {
    const told = document.querySelector<HTMLMetaElement>(`meta[name="map-${service}"]`)?.content;
    const address = told || mapServices[service];
    // The server's own address is kept on the window for all parts of the app.
    return address.startsWith('/') ? ((window as { hostURL?: string }).hostURL ?? '') + address : address;
  }

  private async ask<Answer>(service: Service, name: string, value: string, signal?: AbortSignal): Promise<Answer> {
    const [, encoded = ''] = buildQueryString([[name, value]]).split('=');
    const address = this.addressOf(service).replace(`{${name}}`, () => encoded);
    const answer = await fetch(address, {
      credentials: address.includes('/tarvex/') ? 'include' : 'omit',
      signal: signal ?? AbortSignal.timeout(patience),
    });
    if (!answer.ok) throw new Error(`The map service has answered with status ${answer.status}.`);
    return readMapAnswer<Answer>(await answer.text());
  }

  findPlaces(text: string, signal?: AbortSignal): Promise<Place[]> {
    return this.ask('places', 'text', text, signal);
  }

  /** Returns the address of a position, or the empty text if it has none. */
  async findAddress(position: Position): Promise<string> {
    return (await this.ask<{ address: string }>('address', 'at', writePlain(position))).address;
  }

  /** Returns the height of a position in metres above the sea. */
  async findHeight(position: Position): Promise<number> {
    return (await this.ask<{ height: number }>('height', 'at', writePlain(position))).height;
  }

  findWay(positions: readonly Position[]): Promise<Way> {
    return this.ask('way', 'at', positions.map(writePlain).join('~'));
  }
}

export const mapService = new MapService();
