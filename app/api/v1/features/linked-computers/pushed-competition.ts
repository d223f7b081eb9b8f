/*
 * Takes in a competition sent by a linked computer, through the importer that also serves files
 * from the web, but with rules of its own. The caller is judged first, then the JSON rows are
 * given their bytes back, imported, and the officials brought in line with the new competition.
 * Refusals of the importer are told apart by their message and turned into coded errors.
 */
import type { RowValues } from '../../../../core/db/statements'
import { type ImportRules, webImport } from '../../../../core/engine/tournament-files/import-rules'
import { createTournamentImporter } from '../../../../core/engine/tournament-files/tournament-importer'
import { codeOf } from '../../../../core/engine/tournaments/tournament-code'
import { codedError, messageOf } from '../../../../core/errors'
import { readBytes } from '../../../../core/node/rows-in-json'
import { type Fields, isRecord, recordOf } from '../../../../core/records'
import { requireCaller } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { syncOfficials } from '../roles/officials'
import { canCreate } from './device-link'

const TAKEN = 'Une compétition avec ce code existe déjà sur ce Marwen : envoi refusé.'
const INVALID = 'Compétition invalide : code tournoi manquant.'

/** Nobody names the competition otherwise than it is named already. */
const pushed: ImportRules = {
  ...webImport,
  // The requested code is ignored; the competition's own one is normalised, so that field becomes
  // FIELD.
  targetCode: (_requested, own) => codeOf(own),
  codes: /^[A-Z0-9]{1,8}$/,
  refusals: { ...webImport.refusals, noCode: INVALID, invalidCode: INVALID, codeTaken: TAKEN },
}
/**
 * The messages are the keys here, so rules and map must share the same constants: a text changed
 * in one place only would lose its code and status.
 */
const REFUSALS = new Map([
  [TAKEN, { code: 'CODE_EXISTS', status: 409 }],
  [INVALID, { code: 'INVALID_TOURNAMENT', status: 400 }],
])

const rowOf = (row: Fields) =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [name, readBytes(name, value)])) as RowValues
/**
 * Entries that are no records are dropped silently.
 */
const rowsIn = (section: unknown) => Object.values(recordOf(section)).filter(isRecord).map(rowOf)

export async function requireCreator(request: ApiRequest) {
  if (await canCreate(request, await requireCaller(request))) return
  throw codedError(
    'FORBIDDEN',
    'Créer une compétition sur ce Marwen est réservé au propriétaire et aux organisateurs de toutes les compétitions.',
    { status: 403 },
  )
}

/** Takes over a competition that was made on a linked computer, under new ids for everybody. */
export async function takePushed(request: ApiRequest, { data }: { data: Fields }) {
  await requireCreator(request)
  // Tournament is a single row, while every other table is a list of them.
  const { Tournament, ...tables } = data
  const file = {
    tournament: rowOf(recordOf(Tournament)),
    tables: Object.fromEntries(Object.entries(tables).map(([table, rows]) => [table, rowsIn(rows)])),
  }
  const importer = createTournamentImporter(request.db, pushed)
  const { tournamentId: id, report } = await importer.importFile(file, { setCurrent: false }).catch((error) => {
    const refusal = REFUSALS.get(messageOf(error))
    // An error without an entry in the map goes on unchanged.
    throw refusal ? codedError(refusal.code, messageOf(error), { status: refusal.status }) : error
  })
  await syncOfficials(request.db, id)
  // Names a table only if it had rows and none came in: 0 of 3 is told, 1 of 3 or an empty table
  // is not.
  const skippedTables = Object.entries(report.tables).flatMap(([table, { total, imported }]) =>
    total && !imported ? [table] : [],
  )
  return { id, code: codeOf(file.tournament.ToCode), skippedTables }
}
