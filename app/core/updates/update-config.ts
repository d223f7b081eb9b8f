/** Where releases are announced; empty as long as there is no such place. */
export const UPDATE_BASE_URL = ''

/** The update server's addresses. */
export function createUpdateConfig({
  updateBaseUrl,
  updateChannel = 'stable',
}: {
  updateBaseUrl: string
  updateChannel?: string
}) {
  const base = updateBaseUrl.replace(/\/$/, '')
  return {
    /** Empty where none is known: nobody is asked then. */
    updateBaseUrl: base,
    manifestUrl: (target: string = 'web', channel: string = updateChannel || 'stable') =>
      `${base}/api/manifest.php?target=${encodeURIComponent(target)}&channel=${encodeURIComponent(channel)}`,
    publishUrl: base && `${base}/api/release-publish.php`,
  }
}
export type UpdateConfig = ReturnType<typeof createUpdateConfig>
