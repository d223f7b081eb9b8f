import { createTvStore } from '../../../../core/engine/display/tv.store'
import type { Answering } from '../../lib/domains'
import { staySignedIn } from '../auth/session'

/** Nobody stands at a TV in the hall who could sign in again after a power cut. */
export const answerDisplay: Answering<'tv'> = (request) => {
  const store = createTvStore(request.db)
  return {
    ...store,
    async channel(...args) {
      await staySignedIn(request)
      return store.channel(...args)
    },
  }
}
