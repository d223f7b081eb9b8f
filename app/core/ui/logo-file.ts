import { codedError } from '../errors'
import { contentOf, type FileContent } from '../files'
import { resizeImageFileToFit } from './resize-image'

/** As much as the database takes. */
const MOST_BYTES = 300 * 1024
const IMAGE = /^image\/(?:png|jpe?g)$/i

/** What somebody chose is no logo; the message says why. */
export const NO_LOGO = 'NO_LOGO'

/** The image that was chosen for a logo, made smaller where it is too long. */
export async function readLogoFile(chosen: File): Promise<{ file: FileContent; isResized: boolean }> {
  if (!IMAGE.test(chosen.type)) throw codedError(NO_LOGO, 'settings.preferences.brandingUnsupportedFile')
  if (chosen.size <= MOST_BYTES) return { file: await contentOf(chosen), isResized: false }
  const resized = await resizeImageFileToFit(chosen, MOST_BYTES).catch(() => null)
  if (!resized?.fits) throw codedError(NO_LOGO, 'settings.preferences.brandingFileTooLarge')
  return { file: await contentOf(resized.file), isResized: true }
}
