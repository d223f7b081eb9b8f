/** The parts of the application with the paths that belong to each; `#` stands for an id. The first match decides. */
const AREAS: readonly (readonly [module: string, ...paths: string[]])[] = [
  [
    'marwen.finals',
    '/tournaments/#/finals',
    '/tournaments/#/brackets',
    '/tournaments/#/team-brackets',
    '/tournaments/#/round-robin',
    '/round-robin',
  ],
  [
    'marwen.results',
    '/tournaments/#/beursault',
    '/tournaments/#/awards',
    '/tournaments/#/tv',
    '/tournaments/#/run-archery',
    '/results',
  ],
  [
    'marwen.registrations',
    '/tournaments/#/greffe',
    '/tournaments/#/participants',
    '/tournaments/#/teams',
    '/tournaments/#/registrations',
    '/tournaments/#/badges',
    '/registration',
    '/registrations',
    '/entries',
    '/qualifications',
    '/categories',
    '/lookup',
  ],
  ['marwen.field', '/tournaments/#/field-plan'],
  ['marwen.zedazire', '/zedazire'],
  ['marwen.devices', '/devices'],
  ['marwen.tournaments', '/tournaments', '/sessions', '/rules/#'],
  ['marwen.settings', '/rules', '/league', '/organizer', '/roles', '/backups', '/recovery-kits'],
]

const PATTERNS = AREAS.flatMap(([module, ...paths]) =>
  paths.map((path) => ({ module, pattern: new RegExp(`^${path.replace('#', '\\d+')}(?=/|$)`) })),
)

/** The part of the application that a path belongs to; one that the table does not know is the owner's alone. */
export const moduleForPath = (path: string) => PATTERNS.find(({ pattern }) => pattern.test(path))?.module
