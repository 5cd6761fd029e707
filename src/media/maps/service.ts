import { buildQueryString } from '../../base/index.ts';
import {
  mapServices,
  readMapAnswer,
  writeCoordinates,
  type Place,
  type Position,
  type Way,
} from '../../contract/index.ts';

type Service = keyof typeof mapServices;

/** Milliseconds after which a service counts as out of reach. */
const patience = 8000;

/**
 * The services behind maps: pictures, places, addresses, heights and ways. All methods reject if there is no answer.
 */
export class MapService {
  /** Returns the URL of a service: the one that the start page names in a meta element, or else the suite's. */
  addressOf(service: Service): string {
    const configured = document.querySelector<HTMLMetaElement>(`meta[name="map-${service}"]`)?.content;
    const address = configured || mapServices[service];
    // `hostURL` is the suite's address, which the app keeps on the window.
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
    return (await this.ask<{ address: string }>('address', 'at', writeCoordinates(position))).address;
  }

  /** Returns the height of a position in metres above the sea. */
  async findHeight(position: Position): Promise<number> {
    return (await this.ask<{ height: number }>('height', 'at', writeCoordinates(position))).height;
  }

  async findWay(positions: readonly Position[]): Promise<Way> {
    const way = await this.ask<Way>('way', 'at', positions.map(writeCoordinates).join('~'));
    // The service may write figures as texts.
    return { ...way, metres: way.metres.map(Number) };
  }
}

export const mapService = new MapService();
