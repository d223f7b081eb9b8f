import { createClubBadgesStore } from '../../../../core/engine/club-badges/club-badges.store'
import { fetchFile } from '../../../../core/node/fetch-file'
import { Answer } from '../../lib/answers'
import type { Answering } from '../../lib/domains'

/** The address of an image changes with it. An SVG could run scripts for whoever opens that address by itself. */
const HEADERS = { 'Cache-Control': 'private, max-age=604800', 'Content-Security-Policy': 'sandbox' }

export const answerClubBadges: Answering<'clubBadges'> = ({ db, config }) => {
  const store = createClubBadgesStore(db, { url: config.page.clubLogosUrl ?? '', fetchFile })
  return {
    ...store,
    async getClubBadge(...asked) {
      const { bytes, type } = await store.getClubBadge(...asked)
      return new Answer(bytes, 200, { ...HEADERS, 'Content-Type': type }) as never
    },
  }
}
