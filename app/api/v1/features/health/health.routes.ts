import { get } from '../../lib/routes'
import { askDatabase } from './database-answer'

export const health = [
  // The page asks here whether the API answers at all, so that a lost database is an answer too.
  get('/health', async (request) => ({ online: (await askDatabase(request)).seeded })),
]
