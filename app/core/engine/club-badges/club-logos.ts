import { type BadgeFormat, badgeFormat } from './club-badges'

/** The service that has the logos of a federation's clubs. */
export interface ClubLogos {
  /** Empty where the installation names none. */
  url: string
  /** What stands at an address; nothing where that is refused. Fails when nobody answers. */
  fetchFile(address: string): Promise<Uint8Array | undefined>
}

export const NO_LOGOS: ClubLogos = { url: '', fetchFile: async () => undefined }

type Logo = { file: Uint8Array; format: BadgeFormat } | { error: 'not_found' | 'download_failed' }

/** The service is asked for each format by itself. Most programs can show the first ones. */
const FORMATS: readonly BadgeFormat[] = ['jpg', 'png', 'svg']

export async function fetchLogo({ url, fetchFile }: ClubLogos, clubCode: string): Promise<Logo> {
  let isAnswered = true
  for (const asked of FORMATS) {
    const address = `${url}${url.includes('?') ? '&' : '?'}${asked}=${encodeURIComponent(clubCode)}`
    isAnswered = true
    const file = await fetchFile(address).catch(() => {
      isAnswered = false
    })
    const format = file && badgeFormat(file)
    if (format) return { file, format }
  }
  return { error: isAnswered ? 'not_found' : 'download_failed' }
}
