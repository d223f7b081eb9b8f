/*
 * Turns the codes and numbers of a race into the words and times that the screens show. The texts
 * go through the translator that the caller hands in, with an English fallback beside each key,
 * and the times go through formatTime. The functions keep no state, so any tab can call them while
 * it draws.
 */
import type { EventFormat } from '../../core/engine/run-archery/event-format'
import { PHASE } from '../../core/engine/run-archery/phases'
import { formatTime } from '../../core/engine/run-archery/times'
import type { Translate } from '../../core/i18n/i18n'

/**
 * Builds the whole table of labels on each call and picks one by id, so a new format id needs a
 * line here.
 */
export const formatName = (t: Translate, id: EventFormat['id']) =>
  ({
    sprint: t('runArchery.format.sprint', 'Individual sprint'),
    '4k': t('runArchery.format.4k', 'Individual 4 km'),
    kids: t('runArchery.format.kids', 'Run Archery Kids'),
    teamSprint: t('runArchery.format.teamSprint', 'Team sprint (3)'),
    mixedSprint: t('runArchery.format.mixedSprint', 'Mixed team sprint'),
    custom: t('runArchery.format.custom', 'Custom race'),
  })[id]

/**
 * Any number that is neither semi nor final reads as the qualification.
 */
export function phaseName(t: Translate, phase: number): string {
  if (phase === PHASE.semi) return t('runArchery.phase.semi', 'Semi-finals')
  if (phase === PHASE.final) return t('runArchery.phase.final', 'Finals')
  return t('runArchery.phase.qualification', 'Qualification')
}

/** The name of a later phase inside a sentence: not all languages write it in lower case there. */
export const phaseWord = (t: Translate, phase: number) =>
  phase === PHASE.semi ? t('runArchery.phaseWord.semi', 'semi-finals') : t('runArchery.phaseWord.final', 'finals')

/** One race of a phase; the qualification is a single one. */
export function poolName(t: Translate, phase: number, pool: number): string {
  // The semi-finals carry their pool number: pool 2 gives "Semi-final 2".
  if (phase === PHASE.semi) return t('runArchery.pool.semi', { n: pool }, 'Semi-final {n}')
  // The empty name makes renderPool leave out its heading.
  if (phase !== PHASE.final) return ''
  return pool === 2 ? t('runArchery.pool.finalB', 'Final B') : t('runArchery.pool.finalA', 'Final A')
}

export const shootName = (t: Translate, position: string) =>
  position === 'kneeling' ? t('runArchery.flow.kneeling', 'Kneeling') : t('runArchery.flow.standing', 'Standing')

/**
 * More arrows than spots means spares: 8 arrows for 5 spots reads "up to 8 arrows · 5 spots",
 * while 5 for 5 reads "5 arrows · 5 spots".
 */
export const arrowsText = (t: Translate, { arrows: a, spots: s }: Pick<EventFormat, 'arrows' | 'spots'>) =>
  a > s
    ? t('runArchery.flow.upTo', { a, s }, 'up to {a} arrows · {s} spots')
    : t('runArchery.flow.arrows', { a, s }, '{a} arrows · {s} spots')

/** Whole seconds, for penalties. */
export const shortTime = (seconds: number) => formatTime(seconds, { decimals: 0 })
export const signedTime = (seconds: number) => formatTime(seconds, { sign: true })

/** "09:10", with its seconds where it has any. */
export const startTime = (startAt: string) => startAt.slice(11, startAt.slice(17, 19) === '00' ? 16 : 19)
