import { strToU8, zipSync } from 'fflate'

/** Packs texts under their paths into an archive, uncompressed. */
export const buildZip = (files: Readonly<Record<string, string>>, { date = new Date() } = {}) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([path, text]) => [path, strToU8(text)])), {
    level: 0,
    mtime: date,
  })
