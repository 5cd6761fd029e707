import { createBusiness } from './business.ts';
import { createPeople, type People } from './people.ts';
import type { Records } from './records.ts';

export * from './definitions.ts';
export * from './people.ts';
export * from './records.ts';
export * from './transactions.ts';

/** The sample company that the development server works with. It is kept in memory, so each start begins anew. */
export interface Company extends People, Records {}

export function createCompany(): Company {
  const people = createPeople();
  return { ...people, ...createBusiness(people) };
}
