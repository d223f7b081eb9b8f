/** A copy's moment as people read it; a text that is none stays as it is. */
export function formatBackupDate(value: unknown, locale: string): string {
  const date = new Date(String(value ?? ''))
  if (Number.isNaN(date.getTime())) return String(value ?? '')
  try {
    return date.toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
  } catch {
    return date.toISOString().slice(0, 16).replace('T', ' ')
  }
}

const MEGABYTE = 1024 * 1024

export function formatBackupSize(bytes = 0): string {
  if (!bytes) return ''
  return bytes < MEGABYTE ? `${Math.max(1, Math.round(bytes / 1024))} Ko` : `${(bytes / MEGABYTE).toFixed(1)} Mo`
}
