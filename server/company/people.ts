export interface User {
  /** User code, as the server writes it. */
  code: string;
  name: string;
  password: string;
  employeeCode: string;
  designation: string;
  /** Names of the applications that the user may open. */
  applications: string[];
  sites: string[];
  email: string;
  mobile: string;
}

export interface Application {
  name: string;
  description: string;
  group: string;
}

export interface Site {
  code: string;
  description: string;
}

export interface People {
  users: User[];
  applications: Application[];
  sites: Site[];
}

const user = (
  code: string,
  name: string,
  employeeCode: string,
  designation: string,
  applications: string[],
  sites: string[],
): User => ({
  code,
  name,
  password: 'welcome',
  employeeCode,
  designation,
  applications,
  sites,
  email: `${code.toLowerCase()}@example.com`,
  mobile: '5550100' + employeeCode.slice(-3),
});

export const createPeople = (): People => ({
  applications: [
    { name: 'SFA', description: 'Sales Force Automation', group: 'CRM' },
    { name: 'ESS', description: 'Employee Self Service', group: 'HRM' },
  ],
  sites: [
    { code: 'S001', description: 'Harbour Depot' },
    { code: 'S002', description: 'North Market, Hall 2' },
  ],
  users: [
    user('MAYA', 'Maya Lindqvist', 'E00101', 'Field Sales Executive', ['SFA', 'ESS'], ['S001', 'S002']),
    user('OMAR', 'Omar Haddad', 'E00102', 'Regional Sales Manager', ['SFA', 'ESS'], ['S001', 'S002']),
    user('TESS', 'Tess Okafor', 'E00103', 'Service Technician', ['ESS'], ['S001']),
  ],
});
