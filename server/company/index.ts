import { createBusiness } from './business.ts';
import { createPeople, type People } from './people.ts';
import type { Records } from './records.ts';

export * from './definitions.ts';
export * from './people.ts';
export * from './records.ts';
export * from './transactions.ts';
export * from './working-out.ts';

/** The sample company that the development server works with. It is kept in memory, so each start begins anew. */
export interface Company extends People, Records {
  /**
   * Whether the server works values out only when it is asked what follows from a field, and otherwise saves all
   * columns as they are sent. Nothing says that the suite's real server does more.
   */
  isLiteral?: boolean;
}

export function createCompany(): Company {
  const people = createPeople();
  return { ...people, ...createBusiness(people) };
}
