import { get } from '../../lib/routes'

export const health = [
  // The page asks here whether the API answers at all, so that a lost database is an answer too.
  get('/health', async (request) => {
    try {
      const [row] = await request.db.query<{ online: number }>('SELECT 1 AS online')
      return { online: Boolean(row?.online) }
    } catch {
      return { online: false }
    }
  }),
]
