import { execFileSync } from 'node:child_process'

/** The journeys use the system as it is built for its users. */
export default function build() {
  const { NODE_ENV: _test, ...env } = process.env
  execFileSync(process.execPath, ['tools/build.mjs', 'page', 'desktop', 'web'], { stdio: 'inherit', env })
}
