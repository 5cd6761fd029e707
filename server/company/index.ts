import { createBusiness } from './business.ts';
import { createPeople, type People } from './people.ts';
import type { Records } from './records.ts';

export * from './definitions.ts';
export * from './people.ts';
export * from './records.ts';
export * from './transactions.ts';

/** One believable company, in memory. Each part of it stands in a file of its own. */
export interface Company extends People, Records {}

export function createCompany(): Company {
  const people = createPeople();
  return { ...people, ...createBusiness(people) };
}
