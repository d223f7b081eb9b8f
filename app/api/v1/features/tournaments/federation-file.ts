/*
 * Answers the publication operations straight from their store, except for the federation's file,
 * which needs headers of its own.
 */
import { createPublicationStore, WEB_VERSION } from '../../../../core/engine/publication/publication.store'
import { dispositionOf } from '../../../../core/files'
import { Answer } from '../../lib/answers'
import type { Answering } from '../../lib/domains'

/** Other programs find in the headers of the federation's file how many archers it has, and how many lack a score. */
export const answerPublication: Answering<'publication'> = ({ db }) => {
  const store = createPublicationStore(db, WEB_VERSION)
  return {
    ...store,
    // It stands after `...store`, so it replaces the store's method of that name. Browsers hide
    // headers of their own making from scripts of another origin unless
    // `Access-Control-Expose-Headers` names them, so a new count has to be added there too.
    async exportFftaResults(tournamentId, { lev }) {
      const { file, exported, withoutScore } = await store.federationFile(tournamentId, lev)
      return new Answer(file.bytes, 200, {
        'Content-Type': 'application/octet-stream',
        'Content-Disposition': dispositionOf(file.name),
        Expires: '0',
        'Cache-Control': 'must-revalidate',
        Pragma: 'public',
        'X-Ffta-Export-Exported-Count': String(exported),
        'X-Ffta-Export-Skipped-No-Score-Count': String(withoutScore),
        'Access-Control-Expose-Headers': 'X-Ffta-Export-Exported-Count, X-Ffta-Export-Skipped-No-Score-Count',
      }) as never
    },
  }
}
