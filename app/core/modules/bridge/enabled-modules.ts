import type { RepositoryFactory } from '../../repositories/factory'

const ENABLED = 'enabledIds'

function readList(stored: string): string[] {
  try {
    const ids: unknown = JSON.parse(stored)
    return Array.isArray(ids) ? ids : []
  } catch {
    return []
  }
}

/** Which modules this installation uses. A change counts when the page is opened again. */
export function createInstalledModulesSettings({
  repositoryFactory,
}: {
  repositoryFactory: Pick<RepositoryFactory, 'settingsOf'>
}) {
  const settings = repositoryFactory.settingsOf('installed-modules')
  return {
    /** Null until somebody has chosen: then all count. */
    async getEnabledIds(): Promise<string[] | null> {
      const { [ENABLED]: stored } = await settings.getAllSettings()
      return stored === undefined ? null : readList(stored)
    },
    async setEnabledIds(ids: readonly unknown[] = []): Promise<string[]> {
      const list = [...new Set(ids.map(String))]
      await settings.setSetting(ENABLED, JSON.stringify(list))
      return list
    },
  }
}
export type InstalledModulesSettings = ReturnType<typeof createInstalledModulesSettings>
