import { cpSync, existsSync, readdirSync, rmSync } from 'node:fs'
import { dirname, relative } from 'node:path'
import { createExchange, flushVersion } from './exchange.mjs'
import { fail, root } from './prepare.mjs'
import { isBuiltFrom, markAsBuilt, stampOf } from './stamp.mjs'

/**
 * The bundles in `dist/`: Marwen as its users start it, and for tests the page with the screens for developers, the two
 * programs that serve it, and what the measurements compare the web's with.
 */
const bundles = {
  marwen: {
    parts: (folder) => [
      page(`${folder}/page`, { mode: 'production', sourcemap: false }),
      program(`${folder}/desktop`, DESKTOP, RELEASED),
      program(`${folder}/web`, WEB, RELEASED),
    ],
  },
  'dev-page': { parts: (folder) => [page(folder, { mode: 'development' })], without: /^app\/api\// },
  desktop: { parts: (folder) => [program(folder, DESKTOP)], without: /^app\/(api|features|styles)\// },
  web: { parts: (folder) => [program(folder, WEB)], without: /^app\/(desktop|features|styles)\// },
  bench: {
    parts: (folder) => [program(folder, 'tests/bench/support/api-servers.ts')],
    without: /^(app\/(desktop|features|styles)|tests\/journeys)\//,
    folders: ['app', 'tests'],
  },
}

const DESKTOP = 'app/desktop/main/main.ts'
const WEB = 'app/api/v1/server.ts'

/** What the programs read of a release lies beside them as it lies in the sources. */
const RELEASED = { files: '..', sources: '../../../app', sourcemap: false }
const SHIPPED = ['core/db/sql', 'api/v1/openapi.yaml', 'app/config/release-info.json']

const page = (outDir, { mode, sourcemap = true }) => ({
  configFile: `${root}/vite.config.ts`,
  mode,
  build: { outDir, sourcemap },
})

const program = (outDir, entry, { files = '../../app', sources = files, sourcemap = true } = {}) => ({
  configFile: false,
  root,
  plugins: [sourceFolders(files, sources)],
  // What these two read cannot be told from their code, and they hold more than code.
  ssr: { noExternal: true, external: ['better-sqlite3', '@node-rs/bcrypt'] },
  build: {
    ssr: true,
    outDir,
    emptyOutDir: true,
    target: 'node20',
    sourcemap,
    rolldownOptions: {
      // Both programs run long work in threads of their own, whose code stands beside theirs. So does what an installed
      // Marwen has in place of `better-sqlite3`.
      input: [entry, 'app/core/node/thread.ts', 'app/core/db/drivers/node-sqlite.ts'].map((file) => `${root}/${file}`),
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
})

/**
 * Lets bundled code find files by `import.meta.dirname` as it does unbundled: those of its release in `files`, and
 * through `app-folder.ts` what is kept from release to release in `sources`.
 */
const sourceFolders = (files, sources) => ({
  name: 'source-folders',
  transform(code, id) {
    if (!code.includes('import.meta.dirname') || id.includes('node_modules')) return
    const start = id.endsWith('/core/node/app-folder.ts') ? sources : files
    const folder = relative(`${root}/app`, dirname(id)).replaceAll('\\', '/')
    return { code: code.replaceAll('import.meta.dirname', `(import.meta.dirname + '/${start}/${folder}')`), map: null }
  },
})

async function build(name, folder) {
  const vite = await import('vite')
  for (const config of bundles[name].parts(folder)) await vite.build({ logLevel: 'warn', ...config })
}

const isRunning = (pid) => {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/**
 * Those who work with the last version, and the next start should this fail, have it until the new one is complete. Two
 * starts at once build in folders of their own, or the one would take up what the other has half written.
 */
async function buildMarwen(stamp) {
  const dist = `${root}/dist`
  const place = 'marwen.new-'
  const folder = `${dist}/${place}${process.pid}`
  const clear = () => rmSync(folder, { recursive: true, force: true })
  clear()
  // Half a build would keep a full disk full.
  process.on('exit', clear)
  for (const name of existsSync(dist) ? readdirSync(dist) : []) {
    const isLeft = name.startsWith(place) && !isRunning(Number(name.slice(place.length)))
    if (isLeft) rmSync(`${dist}/${name}`, { recursive: true, force: true })
  }
  await build('marwen', folder)
  const filter = (path) => !path.endsWith('.test.ts')
  for (const path of SHIPPED) cpSync(`${root}/app/${path}`, `${folder}/${path}`, { recursive: true, filter })
  markAsBuilt(folder, stamp)
  flushVersion(folder)
  const versions = createExchange()
  if (isBuiltFrom(versions.live, stamp)) return
  versions.begin(folder)
  versions.keep()
}

/** Builds the bundles named on the command line whose sources changed since they were last built. */
for (const name of process.argv.slice(2)) {
  const stamp = stampOf(bundles[name])
  const folder = `${root}/dist/${name}`
  if (isBuiltFrom(folder, stamp)) continue
  console.log(name === 'marwen' ? 'Building Marwen …' : `Building the ${name} …`)
  try {
    if (name === 'marwen') await buildMarwen(stamp)
    else {
      await build(name, folder)
      markAsBuilt(folder, stamp)
    }
  } catch (error) {
    fail(error.message)
  }
}
