/*
 * Describes, checks, packs and publishes the installed version as a release, for administrators.
 * The steps build on each other: validate merges the request with configuration and installed
 * release info, build refuses when a blocking check fails, and publish sends on what build
 * returned. Describing works even while release tooling is disabled, whereas the other routes then
 * refuse. Builds wait for each other in one queue shared by all requests to this process.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createQueue } from '../../../../core/db/drivers/connection'
import { get, post } from '../../../../core/engine/operations/declare'
import { kind, text } from '../../../../core/engine/operations/fields'
import { codedError } from '../../../../core/errors'
import { readRelease } from '../../../../core/node/release'
import { exclusionRules, scanRelease } from '../../../../core/node/releases/release-files'
import { buildRelease, PACKAGE_PREFIX, publishRelease } from '../../../../core/node/releases/release-package'
import { parseRecord } from '../../../../core/records'
import type { ReleaseConfig } from '../../config/config'
import { textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { byAdministrator, requireUserAdmin } from '../auth/user-administration'
import { distFolder } from '../update/apply'
import { checkRelease } from './checks'

interface Asked {
  version?: string
  product?: string
  channel?: string
  notes?: string[]
  updateUrl?: string
}

/**
 * Drops lines that hold nothing but blanks, so a list of empty notes counts as no notes and fails
 * the check on them.
 */
const withoutBlank = (lines: readonly string[]) => lines.map((line) => line.trim()).filter(Boolean)

/** A list, or one text with a note on each line. */
const notes = kind({ oneOf: [{ type: 'array', items: { type: 'string' } }, { type: 'string' }] }, (given) =>
  withoutBlank(Array.isArray(given) ? textsOf(given) : String(given).split(/\r?\n/)),
)
/**
 * Shared by the four posting routes. A build date is not among the fields, as payloadOf sets
 * today's.
 */
const TAKEN = { version: text(), product: text(), channel: text(), notes: notes(), updateUrl: text() }

const folder = () => join(distFolder, 'marwen')

function readInfo() {
  const info = readRelease(folder())
  // Takes the first value that is neither undefined nor empty. With an empty buildChannel and a
  // channel of beta the result is beta, and with neither set it is dev.
  const textIn = (...values: unknown[]) => String(values.find((value) => value !== undefined && value !== '') ?? '')
  return {
    product: textIn(info.product, PACKAGE_PREFIX),
    channel: textIn(info.buildChannel, info.channel, 'dev'),
    version: textIn(info.version, '0.0.0'),
    buildDate: textIn(info.buildDate),
    notes: withoutBlank(textsOf(info.notes)),
  }
}
type ReleaseInfo = ReturnType<typeof readInfo>

function rulesOf({ exclude = [] }: ReleaseConfig) {
  // Stays empty when the file is missing or cannot be parsed, and then the configured exclusions
  // are the ones handed on.
  let own = {}
  try {
    own = parseRecord(readFileSync(join(folder(), 'devtools.exclude.json'), 'utf8'))
  } catch {
    // Hardly any release has one.
  }
  return exclusionRules(exclude, textsOf((own as { exclude?: unknown }).exclude))
}

/**
 * A value from the request goes before the configuration, and that before the installed release.
 * Notes are not inherited, so each release has to bring its own. An omitted version becomes the
 * installed one, which then fails the check for a greater version. The date is that of UTC, and
 * slashes at the end of the address are cut.
 */
const payloadOf = (asked: Asked, config: ReleaseConfig, info: ReleaseInfo) => ({
  version: (asked.version ?? info.version).trim(),
  product: (asked.product ?? config.product ?? info.product).trim(),
  channel: (asked.channel ?? config.channel ?? info.channel).trim(),
  notes: asked.notes ?? [],
  buildDate: new Date().toISOString().slice(0, 10),
  updateUrl: (asked.updateUrl ?? config.updatePublishUrl ?? '').replace(/\/+$/, ''),
})

/** What a request asks for, with all that speaks for and against it. */
function validate({ config: { release: config } }: ApiRequest, asked: Asked) {
  // Compared strictly with true, so an unset value or a text such as yes leaves the tooling off.
  // It comes first, before any folder is read.
  if (config.enabled !== true) {
    throw codedError('RELEASE_DISABLED', 'Release tooling is disabled in configuration', { status: 403 })
  }
  const info = readInfo()
  const payload = payloadOf(asked, config, info)
  const rules = rulesOf(config)
  const { scan } = scanRelease(folder(), rules)
  // The installed version is passed as the one to exceed, which adds the version check that
  // describe goes without.
  const checks = checkRelease({ dist: distFolder, config, release: payload, rules, scan, running: info.version })
  return { payload, checks, scan, rules }
}

/** Two builds of one version would write the same files. */
const queue = createQueue()

async function build(request: ApiRequest, asked: Asked) {
  // The rules are split off because the packing needs them, while the rest goes into the answer.
  const { rules, ...found } = validate(request, asked)
  const { checks } = found
  if (checks.some(({ ok, blocking }) => blocking && !ok)) {
    // The checks travel with the error, so whoever asked can see which of them failed.
    throw codedError('RELEASE_VALIDATION_FAILED', 'Release validation failed', { status: 400, checks })
  }
  // The address is shown in the payload but kept out of what buildRelease receives.
  const { updateUrl: _reported, ...release } = found.payload
  const { packagePrefix: prefix } = request.config.release
  // Takes its turn behind builds already running, so a second request for the same version starts
  // writing after the first has finished.
  return { ...found, build: await queue.run(() => buildRelease(folder(), distFolder, release, { rules, prefix })) }
}

async function publish(request: ApiRequest, asked: Asked) {
  // Awaited before the build, so a refused person leaves no files behind.
  await requireUserAdmin(request)
  const built = await build(request, asked)
  // Address and token are read from the configuration. An updateUrl in the request changes the
  // reported payload, not where the release is sent.
  const { updatePublishUrl = '', publishToken = '' } = request.config.release
  return {
    ok: true,
    mode: 'publish',
    ...built,
    remote: await publishRelease(updatePublishUrl, publishToken, built.build),
  }
}

function describe({ config: { release: config } }: ApiRequest) {
  const release = readInfo()
  const rules = rulesOf(config)
  const { scan } = scanRelease(folder(), rules)
  // The defaults keep unset fields in the answer, where undefined would vanish from the JSON. The
  // publish token is deliberately not picked, as this answer goes out to the page.
  const { enabled = false, updatePublishUrl = '', product = '', channel = '', packagePrefix = '' } = config
  return {
    ok: true,
    release,
    publish: { enabled, updatePublishUrl, product, channel, packagePrefix },
    checks: checkRelease({ dist: distFolder, config, release, rules, scan }),
    scan,
  }
}

const buildOnly = async (request: ApiRequest, asked: Asked) => ({
  ok: true,
  mode: 'build',
  ...(await build(request, asked)),
})

const right = 'server'

/** For whoever makes releases of the installed version; off unless the configuration says otherwise. */
export const release = [
  route(
    get('/release/info', { summary: 'Describe the installed release and what a new one would lack', right }),
    byAdministrator(describe),
  ),
  route(
    post('/release/validate', { summary: 'Check what a release would be made of', right, takes: TAKEN }),
    byAdministrator((request: ApiRequest, asked: Asked) => {
      // Leaves the exclusion rules out of the answer, which otherwise holds payload, checks and
      // scan.
      const { rules: _rules, ...found } = validate(request, asked)
      return { ok: true, ...found }
    }),
  ),
  route(
    post('/release/build', { summary: 'Pack the installed version as a release', right, takes: TAKEN }),
    byAdministrator(buildOnly),
  ),
  route(
    post('/release/package', { summary: 'The same as to build a release', right, takes: TAKEN }),
    byAdministrator(buildOnly),
  ),
  route(
    post('/release/publish', {
      summary: 'Build a release and hand it to the update site',
      description: 'Takes a signed-in administrator, even where sign-in is off.',
      right,
      takes: TAKEN,
    }),
    byAdministrator(publish),
  ),
]
