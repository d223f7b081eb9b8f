import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'

/** The journeys use the system as it is built for its users, with the screens for developers beside theirs. */
export default function build() {
  const { NODE_ENV: _test, ...env } = process.env
  execFileSync(process.execPath, ['tools/build.mjs', 'dev-page', 'desktop', 'web'], { stdio: 'inherit', env })
  process.env.MARWEN_PAGE_FOLDER = resolve('dist/dev-page')
}
