import type { AddressComponent, Place } from '../../../contract/index.ts';

const begins = ({ types }: AddressComponent, ...wanted: string[]) =>
  wanted.every((type, index) => types[index] === type);

/** A visiting place as part of the town, "," and town. */
export function visitPlaceOf({ name, address_components }: Pick<Place, 'name' | 'address_components'>): string {
  if (!address_components?.length) return name;
  const isArea = (part: AddressComponent) => begins(part, 'political', 'sublocality') || begins(part, 'locality');
  const area = address_components.find(isArea)?.long_name ?? ' ';
  const city = address_components.findLast((part) => begins(part, 'locality', 'political'))?.long_name ?? '';
  return `${area},${city}`;
}
