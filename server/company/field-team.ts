/**
 * Sales people with their places, for the team's board: user code, employee code, name, region and headquarters.
 * `salesTeam` in `master-records.ts` says who reports to whom.
 */
export const fieldTeam = [
  ['MAYA', 'E00101', 'Maya Lindqvist', 'North', 'Harbour'],
  ['ANIL', 'E00121', 'Anil Verma', 'North', 'Old Town'],
  ['BEA', 'E00122', 'Bea Sommer', 'North', 'Hill Side'],
  ['CARL', 'E00126', 'Carl Nyberg', 'East', 'River Bank'],
  ['DORA', 'E00127', 'Dora Petrova', 'East', 'Market Hall'],
  ['OMAR', 'E00102', 'Omar Haddad', 'East', 'Station Road'],
  ['ELIF', 'E00128', 'Elif Aksoy', 'South', 'Orchard'],
  ['FINN', 'E00129', 'Finn Walsh', 'South', 'Lake View'],
  ['GITA', 'E00130', 'Gita Rao', 'South', 'Mill Lane'],
  ['HUGO', 'E00124', 'Hugo Mendes', 'West', 'Light House'],
  ['INES', 'E00123', 'Ines Garcia', 'West', 'Castle Hill'],
  ['JIRO', 'E00125', 'Jiro Tanaka', 'West', 'Garden City'],
] as const;
