/*
 * Declares the HTTP operations on leagues: the path, the right and the input of each, under the
 * name of the LeagueStore method that it belongs to. Input passes through the fields declared here
 * before the store sees it, and two of them adapt what callers send. Checks on the content of
 * settings are left to the store.
 */
import { type Fields, isRecord, recordOf } from '../../records'
import { get, onTheWebAlone, operationsOf, post, put } from '../operations/declare'
import { type Field, flag, positive, record, text, texts, whole } from '../operations/fields'
import type { LeagueStore } from './league.store'

const right = 'marwen.settings'
/**
 * For the operations with a competition in their path, which is all but createLeague.
 */
const refusal = 'Invalid tournamentId'

const settings: Field<Fields | undefined> = {
  ...record({ description: 'In place of the stored ones; stored together with the points' }),
  // Nothing sent becomes undefined, which makes the store work with the stored settings. Whatever
  // else is sent goes on raw, so that the store can validate it before normalising.
  read: (given) => (given ? (given as Fields) : undefined),
}
/** Some programs send the map by itself. */
const mappings: Field<{ mappings: Fields }> = {
  ...record<{ mappings: Fields }>({
    properties: {
      mappings: { type: 'object', description: 'By leg, category, club and number of the team' },
    },
  }),
  // Both { mappings: { a: 5 } } and { a: 5 } come out as { mappings: { a: 5 } }. A `mappings` that
  // is no record makes the whole body count as the map.
  read(given) {
    const sent = recordOf(given)
    return { mappings: isRecord(sent.mappings) ? sent.mappings : sent }
  },
}

/**
 * Shared by both syncs, so that a preview and a real run take the same input for one leg as for
 * all.
 */
const sync = { dryRun: flag({ description: 'Writes nothing' }), settings }

const ofLeagues = operationsOf<LeagueStore>()({
  createLeague: post('/league/create', {
    summary: 'Link the competitions that carry the codes of a league',
    right,
    takes: {
      leagueName: text(),
      masterCode: text('masterCode is required'),
      numLegs: whole({ minimum: 1, maximum: 4 }),
      legNames: texts(),
      masterTournamentId: positive({ description: 'Whose league settings are replaced' }),
    },
  }),

  getSettings: get('/league/#tournamentId/settings', {
    summary: 'Read the settings and the standings of a league',
    refusal,
    right,
  }),

  saveSettings: put('/league/#tournamentId/settings', {
    summary: 'Change the settings of a league',
    refusal,
    right,
    keys: [],
    takes: record({ description: 'The settings, whole' }),
  }),

  syncQualification: post('/league/#tournamentId/sync/qualification', {
    summary: 'Turn the results of all legs into points',
    refusal,
    right,
    takes: sync,
  }),

  syncLeg: post('/league/#tournamentId/sync/leg/#order', {
    summary: 'Turn the results of one leg into points',
    refusal,
    right,
    takes: sync,
  }),

  getMappings: get('/league/#tournamentId/mappings', {
    summary: 'Read which teams of legs were matched by hand',
    refusal,
    right,
  }),

  saveMappings: put('/league/#tournamentId/mappings', {
    summary: 'Match teams of legs with those of the league; an empty one takes the match back',
    refusal,
    right,
    takes: mappings,
  }),

  exportStandings: get('/league/#tournamentId/standings/export', {
    summary: 'Read what the standings of a league are printed from',
    refusal,
    right,
    takes: { format: text({ enum: ['csv', 'json'] }) },
  }),
})

/** Leagues of club teams over several competitions. */
export const leagueOperations = onTheWebAlone(ofLeagues)
