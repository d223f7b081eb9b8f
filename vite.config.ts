import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build, defineConfig, type Plugin, parseSync, type Rolldown, Visitor } from 'vite'

const app = join(import.meta.dirname, 'app')

/** The stores run in the page of the desktop alone. */
const DESKTOP_ONLY = /\/repositories\/sqlite\/index\.ts$/

/** The page's scripts on the web: those that its start leads to. */
function webChunks(bundle: Rolldown.OutputBundle): Set<string> {
  const isStart = ([file, output]: [string, Rolldown.OutputAsset | Rolldown.OutputChunk]) =>
    output.type === 'chunk' && output.isEntry && file.startsWith('assets/')
  const found = new Set(Object.entries(bundle).flatMap((entry) => (isStart(entry) ? entry[0] : [])))
  for (const file of found) {
    const chunk = bundle[file]
    if (chunk?.type !== 'chunk') continue
    for (const next of [...chunk.imports, ...chunk.dynamicImports]) {
      const imported = bundle[next]
      if (imported?.type === 'chunk' && !DESKTOP_ONLY.test(imported.facadeModuleId ?? '')) found.add(next)
    }
  }
  return found
}

/** The language whose texts a built file holds, if any. */
const languageOf = (file: Rolldown.OutputAsset | Rolldown.OutputChunk) =>
  (file.type === 'chunk' && /\/(?:locales|i18n)\/([a-z]{2})(?:\/|\.json)/.exec(file.facadeModuleId ?? '')?.[1]) || ''

const bytesOf = (file: Rolldown.OutputAsset | Rolldown.OutputChunk) =>
  Buffer.byteLength(file.type === 'chunk' ? file.code : file.source)

/** Tells the service worker the names and sizes of the built files that the web needs, which are known last. */
const builtFiles: Plugin = {
  name: 'built-files',
  generateBundle: {
    // Scripts that held nothing but styles are gone by then.
    order: 'post',
    handler(_options, bundle) {
      const chunks = webChunks(bundle)
      const isNeeded = (file: string) => bundle[file]?.type === 'asset' || chunks.has(file)
      const files = Object.keys(bundle).filter(
        (file) => file.startsWith('assets/') && !file.endsWith('.map') && isNeeded(file),
      )
      const ofLanguage = (wanted: string) =>
        Object.fromEntries(
          files.flatMap((file) => (languageOf(bundle[file]!) === wanted ? [[file, bytesOf(bundle[file]!)]] : [])),
        )
      const languages = [...new Set(files.map((file) => languageOf(bundle[file]!)))].filter(Boolean)
      const texts = Object.fromEntries(languages.map((language) => [language, ofLanguage(language)]))
      const worker = bundle['sw.js']
      if (worker?.type !== 'chunk') return
      const known = { BUILT_FILES: ofLanguage(''), LANGUAGE_FILES: texts }
      const declarations = Object.entries(known).map(([name, value]) => `const ${name}=${JSON.stringify(value)};`)
      worker.code = declarations.join('') + worker.code
    },
  },
}

/** Writes how the modules that come along describe themselves where those of others do: as a script in their folders. */
const moduleManifests: Plugin = {
  name: 'module-manifests',
  apply: 'build',
  generateBundle() {
    for (const id of readdirSync(join(app, 'modules'))) {
      const manifest = join(app, 'modules', id, 'module.manifest.json')
      if (!existsSync(manifest)) continue
      const source = `export default ${readFileSync(manifest, 'utf8')}`
      this.emitFile({ type: 'asset', fileName: `modules/${id}/module.manifest.js`, source })
    }
  },
}

const ICON = /^import (\w+) from '(.+\.svg)\?raw'$/gm

/** A line drawing without what `icon()` writes anew around each. */
const strokesIn = (svg: string) =>
  svg.includes('class="lucide') ? svg.replace(/<svg[^>]*>/, '<svg>').replace(/\n\s*/g, '') : svg

/** Writes icons into the code that shows them: as modules, each one of several screens would be a file of its own. */
const ownIcons: Plugin = {
  name: 'own-icons',
  apply: 'build',
  enforce: 'pre',
  async transform(code, id) {
    const drawings = new Map<string, string>()
    for (const [, , path = ''] of code.matchAll(ICON)) {
      const icon = await this.resolve(path, id)
      drawings.set(path, JSON.stringify(strokesIn(readFileSync(icon!.id, 'utf8'))))
    }
    if (!drawings.size) return
    return { code: code.replace(ICON, (_, name, path) => `const ${name} = ${drawings.get(path)}`), map: null }
  },
}

/** Takes out what operations say of themselves for the published description, which no page shows. */
const terseOperations: Plugin = {
  name: 'terse-operations',
  apply: 'build',
  enforce: 'pre',
  transform(code, id) {
    if (!id.endsWith('.operations.ts')) return
    let terse = code
    new Visitor({
      Property({ key, value: { type, start, end } }) {
        const isProse = key.type === 'Identifier' && ['summary', 'description'].includes(key.name)
        if (!isProse || !['Literal', 'TemplateLiteral'].includes(type)) return
        // As long as before, so that the places of all else stay.
        terse = `${terse.slice(0, start)}''${code.slice(start + 2, end).replace(/./g, ' ')}${terse.slice(end)}`
      },
    }).visit(parseSync(id, code).program)
    return { code: terse, map: null }
  },
}

/**
 * Makes the page that opens recovery kits one file with all that it needs: people open it by a double click, and from a
 * file a page loads no modules. A policy lets nothing else run in it.
 */
const recoveryPage: Plugin = {
  name: 'recovery-page',
  apply: 'build',
  async generateBundle() {
    const input = join(app, 'recovery/recovery.ts')
    const built = await build({
      configFile: false,
      root: app,
      // The engine also runs without a browser, and names what it takes there.
      logLevel: 'error',
      build: { write: false, rolldownOptions: { input, output: { format: 'iife' } } },
    })
    const { output } = built as Rolldown.RolldownOutput
    const code = `\n${output[0].code.replaceAll('</script', '<\\/script')}`
    const hash = createHash('sha256').update(code).digest('base64')
    const policy = `default-src 'none'; script-src 'sha256-${hash}' 'wasm-unsafe-eval'; style-src 'unsafe-inline'; base-uri 'none'`
    const source = readFileSync(join(app, 'recovery/index.html'), 'utf8')
      .replace('<head>', () => `<head>\n    <meta http-equiv="Content-Security-Policy" content="${policy}">`)
      .replace(/<script.*<\/script>/, () => `<script>${code}</script>`)
    this.emitFile({ type: 'asset', fileName: 'recovery/index.html', source })
  },
}

/** The page. Its addresses are relative, so that it also runs below a folder of another site. */
export default defineConfig({
  root: app,
  base: './',
  plugins: [ownIcons, terseOperations, moduleManifests, builtFiles, recoveryPage],
  build: {
    emptyOutDir: true,
    sourcemap: true,
    // Safari never asks again for a part that it could not load ahead: a page that misses one would stay empty for good.
    modulePreload: { resolveDependencies: (_file, parts, { hostType }) => (hostType === 'html' ? [] : parts) },
    rolldownOptions: {
      checks: { pluginTimings: false },
      input: ['index.html', 'sw.ts', 'desktop/main/bridge.ts'].map((file) => join(app, file)),
      // These two are asked for by name: by the browser, and by the document that the desktop host serves.
      output: { entryFileNames: ({ name }) => (/^(sw|bridge)$/.test(name) ? '[name].js' : 'assets/[name]-[hash].js') },
    },
  },
})
