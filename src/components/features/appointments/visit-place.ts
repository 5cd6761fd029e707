import type { AddressComponent, Place } from '../../../contract/index.ts';

const startsWithTypes = ({ types }: AddressComponent, ...expectedTypes: string[]) =>
  expectedTypes.every((type, index) => types[index] === type);

/**
 * Returns the part of the town, "," and the town: "Indiranagar,Bengaluru". Without an address, the name of the place.
 * An unknown part is a blank; an address that names only the town gives its name twice.
 */
export function visitPlaceOf({ name, address_components }: Pick<Place, 'name' | 'address_components'>): string {
  if (!address_components?.length) return name;
  const isArea = (part: AddressComponent) =>
    startsWithTypes(part, 'political', 'sublocality') || startsWithTypes(part, 'locality');
  const area = address_components.find(isArea)?.long_name ?? ' ';
  const city = address_components.findLast((part) => startsWithTypes(part, 'locality', 'political'))?.long_name ?? '';
  return `${area},${city}`;
}
