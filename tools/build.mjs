import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fail, root } from './prepare.mjs'

/**
 * The bundles in `dist/`: the page, with or without the screens for developers, the two programs that serve it, and what
 * the measurements compare the web's with.
 */
const bundles = {
  page: { config: () => page('page', 'production'), without: /^app\/api\// },
  'dev-page': { config: () => page('dev-page', 'development'), without: /^app\/api\// },
  desktop: { config: () => program('desktop', 'app/desktop/main/main.ts'), without: /^app\/(api|features|styles)\// },
  web: { config: () => program('web', 'app/api/v1/server.ts'), without: /^app\/(desktop|features|styles)\// },
  bench: {
    config: () => program('bench', 'tests/bench/support/api-servers.ts'),
    without: /^(app\/(desktop|features|styles)|tests\/journeys)\//,
    folders: ['app', 'tests'],
  },
}

const page = (name, mode) => ({ configFile: `${root}/vite.config.ts`, mode, build: { outDir: `${root}/dist/${name}` } })

const program = (name, entry) => ({
  configFile: false,
  root,
  plugins: [sourceFolders],
  build: {
    ssr: true,
    outDir: `${root}/dist/${name}`,
    emptyOutDir: true,
    target: 'node20',
    sourcemap: true,
    rolldownOptions: {
      // Both programs run long work in threads of their own, whose code stands beside theirs.
      input: [entry, 'app/core/node/thread.ts'].map((file) => `${root}/${file}`),
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
})

/** Lets bundled code find the files beside its source by `import.meta.dirname`, as it does unbundled. */
const sourceFolders = {
  name: 'source-folders',
  transform(code, id) {
    if (!code.includes('import.meta.dirname') || id.includes('node_modules')) return
    const folder = relative(`${root}/dist/any`, dirname(id)).replaceAll('\\', '/')
    return { code: code.replaceAll('import.meta.dirname', `(import.meta.dirname + '/${folder}')`), map: null }
  },
}

/** What a server keeps beside its sources, such as its configuration, the key to its codes and copies of competitions. */
const KEPT =
  /^app\/(?:api\/data|api\/v1\/logs|backups|config|marwen\.key|recovery-kits|tenants)(?![\w-])|\.sqlite(?:-\w+)?$/

/** Changes with the path, size and time of every source that may end up in a bundle. */
function stampOf({ without, folders = ['app'] }) {
  const hash = createHash('sha256').update(root)
  const add = (file) => {
    const { size, mtimeMs } = statSync(`${root}/${file}`)
    hash.update(`${file} ${size} ${mtimeMs}\n`)
  }
  const visit = (folder) => {
    for (const entry of readdirSync(`${root}/${folder}`, { withFileTypes: true })) {
      const path = join(folder, entry.name).replaceAll('\\', '/')
      if (without.test(`${path}/`) || KEPT.test(path) || path.endsWith('.test.ts')) continue
      if (entry.isDirectory()) visit(path)
      else add(path)
    }
  }
  for (const file of ['package-lock.json', 'vite.config.ts', 'tools/build.mjs']) add(file)
  folders.forEach(visit)
  return hash.digest('hex')
}

/** Builds the bundles named on the command line whose sources changed since they were last built. */
for (const name of process.argv.slice(2)) {
  const { config } = bundles[name]
  const stamp = stampOf(bundles[name])
  const stampFile = `${root}/dist/${name}.stamp`
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) continue
  console.log(`Building the ${name} …`)
  const vite = await import('vite')
  await vite.build({ logLevel: 'warn', ...config() }).catch((error) => fail(error.message))
  writeFileSync(stampFile, stamp)
}
