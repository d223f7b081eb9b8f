/** A link between two tables: each considered row of the child needs a parent row that it names. */
export interface RelationCheck {
  /**
   * The child and what it refers to, joined by a dot, as in `entries.country`. No two checks in
   * the list share an id.
   */
  id: string
  /** An orphan has lost its owner, a broken relation somebody whom it names. */
  type: 'orphan' | 'broken_relation'
  label: string
  /**
   * Stands where SQL names its tables, so it may be a join: `qualifications.session` joins Entries
   * because the tournament of a qualification is read from its entry. That inner join drops
   * qualifications without an entry, which `qualifications.entry` reports instead.
   */
  child: string
  /**
   * An SQL condition that picks the rows naming somebody at all. A column with 0 or '' names
   * nobody, so an entry whose EnCountry2 is 0 has no broken relation. NULL is left out as well,
   * since `NULL <> 0` is not true in SQL.
   */
  considered: string
  parent: string
  /**
   * An SQL condition over columns of both sides. Where both know their tournament, it is compared
   * too: an entry of tournament 7 with EnCountry 12 is broken if country 12 belongs to tournament
   * 8.
   */
  matches: string
  /** A column of the parent that is never empty. */
  parentKey: string
  /** What the report shows of a row, by the names that it has there. */
  sample: string
}

/**
 * Part of a select list, without a comma at its end: whoever adds columns writes the comma
 * himself.
 */
const ENTRY = 'EnId AS id, EnTournament AS tournamentId'

/**
 * Builds the check for one column of Entries that names a country. With 'EnCountry2' and
 * 'missingCountryId' it considers `EnCountry2 <> 0`, matches `CoId = EnCountry2 AND CoTournament =
 * EnTournament`, and shows `EnCountry2 AS missingCountryId`. The arguments become SQL text as they
 * are, so they must be names written in the code. For another parent, spread the result and
 * replace `parent`, `matches` and `parentKey` together, as the target faces do: all three speak of
 * Countries.
 */
const ofEntry = (id: string, label: string, column: string, missing: string): RelationCheck => ({
  id,
  type: 'broken_relation',
  label,
  child: 'Entries',
  considered: `${column} <> 0`,
  parent: 'Countries',
  matches: `CoId = ${column} AND CoTournament = EnTournament`,
  parentKey: 'CoId',
  sample: `${ENTRY}, ${column} AS ${missing}, EnCode AS code, EnFirstName AS name`,
})

/**
 * The checks do not depend on each other, and one row can fail several: an entry whose first and
 * second country are both gone appears under `entries.country` and `entries.country2`. Samples
 * differ in their names, so a reader cannot count on `id` or `tournamentId`:
 * `available_target.session` has no id, and `qualifications.entry` no tournament, as the entry
 * that would tell it is missing.
 */
export const RELATION_CHECKS: readonly RelationCheck[] = [
  {
    id: 'countries.tournament',
    type: 'orphan',
    label: 'Countries without a tournament',
    child: 'Countries',
    considered: 'CoTournament <> 0',
    parent: 'Tournament',
    matches: 'ToId = CoTournament',
    parentKey: 'ToId',
    sample: 'CoId AS id, CoTournament AS tournamentId, CoCode AS code, CoName AS name',
  },
  {
    id: 'entries.tournament',
    type: 'orphan',
    label: 'Entries without a tournament',
    child: 'Entries',
    considered: 'EnTournament <> 0',
    parent: 'Tournament',
    matches: 'ToId = EnTournament',
    parentKey: 'ToId',
    sample: `${ENTRY}, EnCode AS code, EnFirstName AS name, EnName AS firstName`,
  },
  ofEntry('entries.country', 'Entries linked to missing countries', 'EnCountry', 'missingCountryId'),
  ofEntry('entries.country2', 'Entries linked to missing secondary countries', 'EnCountry2', 'missingCountryId'),
  ofEntry('entries.country3', 'Entries linked to missing tertiary countries', 'EnCountry3', 'missingCountryId'),
  {
    ...ofEntry('entries.target_face', 'Entries linked to missing target faces', 'EnTargetFace', 'missingTargetFaceId'),
    parent: 'TargetFaces',
    // Competition 0 has the faces that all others share.
    matches: 'TfId = EnTargetFace AND TfTournament IN (EnTournament, 0)',
    parentKey: 'TfId',
  },
  {
    id: 'qualifications.entry',
    type: 'orphan',
    label: 'Qualifications without an entry',
    child: 'Qualifications',
    considered: 'QuId <> 0',
    parent: 'Entries',
    matches: 'EnId = QuId',
    parentKey: 'EnId',
    sample: 'QuId AS id, QuSession AS session, QuTargetNo AS targetNo',
  },
  {
    id: 'qualifications.session',
    type: 'broken_relation',
    label: 'Qualifications linked to missing sessions',
    child: 'Qualifications JOIN Entries ON EnId = QuId',
    considered: 'QuSession <> 0',
    parent: 'Session',
    matches: "SesTournament = EnTournament AND SesOrder = QuSession AND SesType = 'Q'",
    parentKey: 'SesOrder',
    sample: 'QuId AS id, EnTournament AS tournamentId, QuSession AS missingSession, QuTargetNo AS targetNo',
  },
  {
    id: 'individuals.entry',
    type: 'orphan',
    label: 'Individuals without an entry',
    child: 'Individuals',
    considered: 'IndId <> 0',
    parent: 'Entries',
    matches: 'EnId = IndId AND EnTournament = IndTournament',
    parentKey: 'EnId',
    sample: 'IndId AS id, IndTournament AS tournamentId, IndEvent AS eventCode',
  },
  {
    id: 'individuals.event',
    type: 'broken_relation',
    label: 'Individuals linked to missing events',
    child: 'Individuals',
    considered: "IndEvent <> ''",
    parent: 'Events',
    matches: 'EvTournament = IndTournament AND EvCode = IndEvent AND EvTeamEvent = 0',
    parentKey: 'EvCode',
    sample: 'IndId AS id, IndTournament AS tournamentId, IndEvent AS missingEvent',
  },
  {
    id: 'finals.athlete',
    type: 'broken_relation',
    label: 'Finals linked to missing athletes',
    child: 'Finals',
    considered: 'FinAthlete <> 0',
    parent: 'Entries',
    matches: 'EnId = FinAthlete AND EnTournament = FinTournament',
    parentKey: 'EnId',
    sample: 'FinAthlete AS id, FinTournament AS tournamentId, FinEvent AS eventCode, FinMatchNo AS matchNo',
  },
  {
    id: 'team_component.entry',
    type: 'broken_relation',
    label: 'Team components linked to missing entries',
    child: 'TeamComponent',
    considered: 'TcId <> 0',
    parent: 'Entries',
    matches: 'EnId = TcId AND EnTournament = TcTournament',
    parentKey: 'EnId',
    sample: 'TcId AS id, TcTournament AS tournamentId, TcEvent AS eventCode, TcCoId AS countryId',
  },
  {
    id: 'teams.country',
    type: 'broken_relation',
    label: 'Teams linked to missing countries',
    child: 'Teams',
    considered: 'TeCoId <> 0',
    parent: 'Countries',
    matches: 'CoId = TeCoId AND CoTournament = TeTournament',
    parentKey: 'CoId',
    sample: 'TeCoId AS id, TeTournament AS tournamentId, TeEvent AS eventCode, TeSubTeam AS subTeam',
  },
  {
    id: 'available_target.session',
    type: 'broken_relation',
    label: 'Available targets linked to missing sessions',
    child: 'AvailableTarget',
    considered: 'AtSession <> 0',
    parent: 'Session',
    matches: "SesTournament = AtTournament AND SesOrder = AtSession AND SesType = 'Q'",
    parentKey: 'SesOrder',
    sample: 'AtTournament AS tournamentId, AtSession AS missingSession, AtTargetNo AS targetNo',
  },
]
