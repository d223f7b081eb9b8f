import { createReadStream } from 'node:fs'
import { join } from 'node:path'
import { get } from '../../../../core/engine/operations/declare'
import { Answer } from '../../lib/answers'
import { route } from '../../lib/routes'
import { askDatabase } from './database-answer'

const DESCRIPTION = join(import.meta.dirname, '../../openapi.yaml')

export const health = [
  // The page asks here whether the API answers at all, so that a lost database is an answer too.
  route(
    get('/health', { summary: 'Tell whether the database answers', right: 'everybody', answer: 'Health' }),
    async (request) => ({ online: (await askDatabase(request)).seeded }),
  ),
  route(
    get('/openapi.yaml', { summary: 'Read this description', right: 'everybody', accounts: true }),
    () => new Answer(createReadStream(DESCRIPTION), 200, { 'Content-Type': 'text/yaml; charset=utf-8' }),
  ),
]
