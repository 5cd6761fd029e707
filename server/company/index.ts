import { createPeople, type People } from './people.ts';

export * from './people.ts';

/** One believable company, in memory. Each part of it stands in a file of its own. */
export interface Company extends People {}

export const createCompany = (): Company => ({ ...createPeople() });
