import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'

export function build(...names: string[]) {
  const { NODE_ENV: _test, ...env } = process.env
  execFileSync(process.execPath, ['tools/build.mjs', ...names], { stdio: 'inherit', env })
}

/** The journeys use the system as it is built for its users, with the screens for developers beside theirs. */
export default function buildAll() {
  build('dev-page', 'desktop', 'web')
  process.env.MARWEN_PAGE_FOLDER = resolve('dist/dev-page')
}
