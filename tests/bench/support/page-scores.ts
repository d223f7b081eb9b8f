import { createSqliteClient } from '../../../app/core/db/sqlite.client'
import { loadCompetition } from '../../../app/core/engine/ranking/qualification-ranking.store'
import { saveEnd } from './score-ends'

/** What the desktop's page does with scores, for measurements that run it there. */
const db = createSqliteClient({ runtime: 'desktop' })!
Object.assign(window, { saveEnd: () => saveEnd(db, 500, 3), readRows: () => loadCompetition(db, 1) })
