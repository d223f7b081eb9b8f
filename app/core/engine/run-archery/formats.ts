/** Ianseo's type of competitions in Run Archery. */
export const RUN_ARCHERY_TYPE = 48

export type Position = 'standing' | 'kneeling'

export interface RaceFormat {
  team: 0 | 1
  mixed: 0 | 1
  /** The runners of a relay. */
  members?: number
  laps: number
  /** In metres, as the penalty loop. */
  lap: number
  loop: number
  /** The most arrows at one shoot, and the spots to hit with them. */
  arrows: number
  spots: number
  /** From the line to the spots, in metres. */
  distance: number
  /** Seconds for each arrow too many or too few. */
  penalty: number
  /** One by one, or groups at once. */
  start: 'interval' | 'mass'
  /** Metres from a relay's last shoot to the line. */
  finish?: number
  /** How each shoot is shot, in order. */
  shoots: readonly Position[]
}

const SPRINT: RaceFormat = {
  team: 0,
  mixed: 0,
  laps: 3,
  lap: 400,
  loop: 60,
  arrows: 6,
  spots: 4,
  distance: 18,
  penalty: 45,
  start: 'interval',
  shoots: ['standing', 'kneeling'],
}

const RELAY: RaceFormat = { ...SPRINT, team: 1, start: 'mass', finish: 40 }

/** The races of Run Archery. */
export const FORMATS = {
  sprint: SPRINT,
  '4k': {
    ...SPRINT,
    laps: 4,
    lap: 1000,
    loop: 150,
    arrows: 4,
    penalty: 120,
    start: 'mass',
    shoots: ['standing', 'kneeling', 'standing'],
  },
  kids: { ...SPRINT, lap: 250, loop: 35, arrows: 4, distance: 12, shoots: ['standing', 'standing'] },
  teamSprint: { ...RELAY, members: 3, shoots: ['standing', 'kneeling', 'standing'] },
  mixedSprint: { ...RELAY, mixed: 1, members: 2, laps: 2 },
  custom: { ...SPRINT, shoots: [] },
} satisfies Record<string, RaceFormat>
