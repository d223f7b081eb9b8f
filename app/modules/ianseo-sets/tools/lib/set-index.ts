import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SetIndex } from '../../domain/set-catalog'

export const pretty = (value: unknown) => `${JSON.stringify(value, null, 4)}\n`

/** A JSON file of a data folder; none where it is missing. */
export function readData<Content>(folder: string, path: string): Content | undefined {
  const file = join(folder, path)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined
}

/** Puts federations into the place that they have in an earlier index, and new ones behind. */
export function mergeFederations(
  standing: SetIndex['federations'],
  federations: SetIndex['federations'],
): SetIndex['federations'] {
  const codes = standing.map(({ code }) => code)
  return [
    ...standing.map((each) => federations.find(({ code }) => code === each.code) ?? each),
    ...federations.filter(({ code }) => !codes.includes(code)),
  ]
}
