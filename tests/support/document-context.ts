/*
 * Turns the options of a made-up competition into what the PDF documents are built from. The
 * competition is inserted into the given database and read back through the tournament store as a
 * bundle, which then goes into the PDF context with English texts and the default settings.
 */
import type { Database } from '../../app/core/db/database'
import { DEFAULT_SETTINGS } from '../../app/core/engine/settings/settings'
import { createTournamentStore } from '../../app/core/engine/tournaments/tournament.store'
import { fillText } from '../../app/core/i18n/fill-text'
import { buildPdfContextFromBundle, type PdfOptions, type TournamentBundle } from '../../app/core/pdf/pdf-context'
import { type CompetitionOptions, createCompetition, insertCompetition } from './competition'

/** The English texts that stand in the code. */
export const english = {
  // The second argument may be the text itself: `t('key', 'Target')` answers `Target`, and only
  // the form with variables fills them in.
  t: (_key: string, variables: Record<string, unknown> | string = {}, text = '') =>
    typeof variables === 'string' ? variables : fillText(text, variables, 'en'),
  getLocale: () => 'en' as const,
}

export const documentContext = (bundle: TournamentBundle, options: PdfOptions = {}) =>
  buildPdfContextFromBundle(bundle, options, { i18n: english, settings: DEFAULT_SETTINGS })

/** What documents are made of, for a competition that nobody has shot yet unless `competition` says otherwise. */
export async function createDocumentContext(
  db: Database,
  competition: CompetitionOptions,
  options?: PdfOptions,
  change: (bundle: TournamentBundle) => void = () => {},
) {
  const bundle = await createBundle(db, competition)
  // Must come before the context is built, which is made from the bundle as it then stands.
  change(bundle)
  return documentContext(bundle, options)
}

export async function createBundle(db: Database, competition: CompetitionOptions): Promise<TournamentBundle> {
  await insertCompetition(db, createCompetition(competition))
  return createTournamentStore(db).getTournamentBundle(competition.tournamentId ?? 1)
}
