import type { DiscoveredModule } from '../core/modules/bridge/discovery'
import type { ModuleManifest } from '../core/modules/module-loader/manifest'

const manifests = import.meta.glob<ModuleManifest>('./*/module.manifest.json', { eager: true, import: 'default' })
/** Each loads when its module is first opened. */
const files = import.meta.glob<Record<string, unknown>>(['./*/module.{mount,routes}.ts', './*/ui/pages/*Page.ts'])
const styles = import.meta.glob('./*/ui/styles/*.css')

/** The modules that come along. They keep to the same contract as those that others have written. */
export const ownModules = Object.values(manifests).map((manifest): DiscoveredModule => {
  const folder = `./${manifest.id}/`
  const pathOf = (path: string) => folder + path.replace(/^\.\//, '')
  return {
    id: manifest.id,
    basePath: `./modules/${manifest.id}/`,
    manifest,
    comesAlong: true,
    load: (path) => files[`${pathOf(path)}.ts`]!(),
    loadStyles: () => Promise.all((manifest.styles ?? []).map((path) => styles[`${pathOf(path)}.css`]!())),
  }
})
