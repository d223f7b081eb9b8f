/**
 * Reads single files out of a ZIP archive held in memory. The directory near the archive's end is
 * parsed once into a map by name; the function handed back then looks up a name, goes to that
 * entry's local header and returns its bytes, inflated where needed. Sizes come from the
 * directory, because a local header may leave its own at zero.
 */
const LOCAL_HEADER = 0x04034b50
const CENTRAL_HEADER = 0x02014b50
const END_RECORD = 0x06054b50
const END_BYTES = 22

interface Entry {
  method: number
  size: number
  offset: number
}

/** The place of the last end record; a comment may stand behind it. */
function findEnd(view: DataView) {
  // Searches backwards from the last place where 22 bytes still fit. A buffer shorter than that
  // starts below zero, so the loop never runs and the error follows.
  for (let at = view.byteLength - END_BYTES; at >= 0; at--) if (view.getUint32(at, true) === END_RECORD) return at
  throw new Error('Not a valid ZIP file (EOCD not found).')
}

function readDirectory(view: DataView) {
  const end = findEnd(view)
  const entries = new Map<string, Entry>()
  let at = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    // A cut or damaged directory ends the loop quietly: entries read so far stay usable, and later
    // names count as lacking.
    if (at + 46 > view.byteLength || view.getUint32(at, true) !== CENTRAL_HEADER) break
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map((place) => view.getUint16(at + place, true))
    const name = new TextDecoder().decode(new Uint8Array(view.buffer, at + 46, nameLength))
    entries.set(name, {
      method: view.getUint16(at + 10, true),
      size: view.getUint32(at + 20, true),
      offset: view.getUint32(at + 42, true),
    })
    // Records vary in length: with a name of 8 bytes and nothing else, the next one starts 54
    // bytes on.
    at += 46 + nameLength! + extraLength! + commentLength!
  }
  return entries
}

/**
 * ZIP stores deflate data without the zlib wrapper, hence the raw format.
 */
async function inflate(bytes: Uint8Array<ArrayBuffer>) {
  const plain = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('deflate-raw'))
  return new Uint8Array(await new Response(plain).arrayBuffer())
}

/** Answers the content of an archive's files by their names; nothing for a name that it lacks. */
export function readZip(archive: ArrayBuffer) {
  const view = new DataView(archive)
  const entries = readDirectory(view)

  return async (name: string): Promise<Uint8Array<ArrayBuffer> | undefined> => {
    const entry = entries.get(name)
    if (!entry) return undefined
    const { method, size, offset } = entry
    if (offset + 30 > archive.byteLength || view.getUint32(offset, true) !== LOCAL_HEADER) {
      throw new Error(`Invalid local header for ${name}`)
    }
    // The name and extra lengths are read again here because the local extra field may differ in
    // length from the directory's.
    const start = offset + 30 + view.getUint16(offset + 26, true) + view.getUint16(offset + 28, true)
    const bytes = new Uint8Array(archive, start, Math.min(size, archive.byteLength - start))
    // Stored bytes are a view into the archive, not a copy, so writing to them would change the
    // archive.
    if (method === 0) return bytes
    if (method === 8) return inflate(bytes)
    throw new Error(`Unsupported compression method: ${method}`)
  }
}
