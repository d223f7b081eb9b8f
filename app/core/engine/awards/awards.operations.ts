/*
 * Declares the routes through which the methods of the awards store are reached, each with its
 * path, the fields it takes and the right it needs. Reading asks for the right alone; the four
 * writing operations also name the lock bits of the tournament data. Where an operation takes
 * `was`, it carries what the sender had seen, and the store compares that with what is stored
 * before it writes.
 */
import { isRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post, put } from '../operations/declare'
import { kind, record, text, was, whole } from '../operations/fields'
import type { AwardSettings, AwardsStore, CeremonyPatch, DecidedCeremony, SentPresenter } from './awards.store'

const right = 'marwen.results'
const refusal = 'Invalid tournament id'
/**
 * Shared by all operations that write; `config` leaves it out, as it only reads.
 */
const locks = LOCK_BITS.tournamentData
/**
 * Three parts divided by bars: the event, whether it is a final event, and whether it is for
 * teams. "CLS1F|1|0" is thus the individual final event CLS1F, and "CLS1F|0|0" the category of
 * that name.
 */
const key = text('Unknown ceremony', { description: 'As the list of ceremonies names it, "CLS1F|1|0"' })

/** A presenter who is sent with his number keeps his ceremonies. */
const presenters = kind({ type: 'array', items: { type: 'object' } }, (given) =>
  Array.isArray(given) ? (given.filter(isRecord) as SentPresenter[]) : undefined,
)

/** The victory ceremonies: what the announcer reads, and who presents the prizes. */
export const awardOperations = operationsOf<AwardsStore>()({
  config: get('/tournaments/#tournamentId/awards', {
    summary: 'Read the victory ceremonies, with their presenters and texts',
    description: 'Texts that nobody has written are null, and follow the language.',
    refusal,
    right,
  }),

  saveSettings: put('/tournaments/#tournamentId/awards/settings', {
    summary: 'Change the options, the languages, the texts or the presenters',
    refusal,
    right,
    locks,
    keys: [],
    kept: true,
    takes: {
      options: record<AwardSettings['options']>(),
      languages: record<AwardSettings['languages']>(),
      texts: record<AwardSettings['texts']>(),
      awarders: presenters(),
      was: was<AwardSettings>(),
    },
  }),

  addCeremony: post('/tournaments/#tournamentId/awards/ceremonies', {
    summary: 'Add a ceremony behind the others',
    refusal,
    right,
    locks,
    keys: ['event', 'finEvent', 'team'],
    takes: { event: text(), finEvent: whole({ enum: [0, 1] }), team: whole({ enum: [0, 1] }) },
  }),

  updateCeremony: put('/tournaments/#tournamentId/awards/ceremonies', {
    summary: 'Change a ceremony',
    refusal,
    right,
    locks,
    keys: ['key'],
    kept: true,
    takes: { key, patch: record<Partial<CeremonyPatch>>(), was: was<{ patch: Partial<CeremonyPatch> }>() },
  }),

  deleteCeremony: post('/tournaments/#tournamentId/awards/ceremonies/delete', {
    summary: 'Remove a ceremony',
    refusal,
    right,
    locks,
    keys: ['key'],
    takes: { key, was: was<DecidedCeremony>() },
  }),
})
