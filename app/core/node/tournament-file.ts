import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { createDeflate, inflateRawSync, unzipSync } from 'node:zlib'
import { serializeExport, type TournamentExport } from '../engine/tournament-files/tournament-export'
import { parseTournamentFile, type TournamentFile } from '../engine/tournament-files/tournament-file'
import { isCoded } from '../errors'
import { inThread } from './in-thread'
import { isKit } from './kit-file'

/** The bytes of a competition's file. */
export const compressExport = (payload: TournamentExport): Promise<Buffer> =>
  buffer(
    Readable.from(serializeExport(payload))
      .map((part) => Buffer.from(part, 'latin1'))
      .pipe(createDeflate({ level: 9 })),
  )

/** Far more than the largest competition with its pictures takes. A small file could inflate to any size. */
const LIMITS = { inflatedBytes: 300 * 1024 * 1024, kitBytes: 1024 * 1024 * 1024, megabytes: 512 }

/** Why a file could not be read: it is not compressed, or what it holds is no tournament. */
export type Unreadable = 'notCompressed' | 'noTournament'

function orNothing<T>(read: () => T): T[] {
  try {
    return [read()]
  } catch {
    return []
  }
}

/** Reads a tournament file. One that is not compressed is a tournament's only where `acceptsPlain`. */
export function readTournamentFile(
  bytes: Uint8Array,
  acceptsPlain: boolean,
  maxOutputLength = LIMITS.inflatedBytes,
): TournamentFile | Unreadable {
  const inflated = [unzipSync, inflateRawSync].flatMap((inflate) =>
    orNothing(() => inflate(bytes, { maxOutputLength, chunkSize: 2 ** 20 })),
  )
  for (const content of acceptsPlain ? [...inflated, Buffer.from(bytes)] : inflated) {
    const [file] = orNothing(() => parseTournamentFile(content.toString('latin1')))
    if (file) return file
  }
  return inflated.some(({ length }) => length > 0) ? 'noTournament' : 'notCompressed'
}

interface Opening {
  /** Which one of a recovery kit. */
  kitTournament?: number
  inflatedBytes?: number
  megabytes?: number
}

/**
 * Reads a tournament file, or a competition out of a recovery kit, in a thread of its own: there a hostile file can use up
 * no more than its share of memory.
 */
export async function openTournamentFile(
  bytes: Uint8Array,
  acceptsPlain: boolean,
  { kitTournament, inflatedBytes = LIMITS.inflatedBytes, megabytes = LIMITS.megabytes }: Opening = {},
): Promise<TournamentFile | Unreadable> {
  try {
    return isKit(bytes)
      ? await inThread('readKitFile', [bytes, kitTournament, LIMITS.kitBytes], { megabytes })
      : await inThread('readTournamentFile', [bytes, acceptsPlain, inflatedBytes], { megabytes })
  } catch (error) {
    if (isCoded(error, 'ERR_WORKER_OUT_OF_MEMORY')) return 'noTournament'
    throw error
  }
}
