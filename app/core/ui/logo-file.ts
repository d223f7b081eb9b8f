import { imageMime } from '../engine/images'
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
  const unsupported = () => codedError(NO_LOGO, 'settings.preferences.brandingUnsupportedFile')
  if (!IMAGE.test(chosen.type)) throw unsupported()
  const isSmall = chosen.size <= MOST_BYTES
  if (isSmall) {
    const file = await contentOf(chosen)
    if (IMAGE.test(imageMime(file.bytes) ?? '')) return { file, isResized: false }
  }
  // A file's name may claim another format than it has: what the browser can read comes out as it should be.
  const resized = await resizeImageFileToFit(chosen, MOST_BYTES).catch(() => null)
  if (!resized && isSmall) throw unsupported()
  if (!resized?.fits) throw codedError(NO_LOGO, 'settings.preferences.brandingFileTooLarge')
  return { file: await contentOf(resized.file), isResized: !isSmall }
}
