/*
 * Sends archives from `createZip` through `readZip`, so that writer and reader are held to the
 * same layout.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { readZip } from '../../../recovery/zip-reader'
import { createZip, type ZipEntry } from './zip-writer'

async function archive(...entries: ZipEntry[]) {
  const parts: Uint8Array[] = []
  for await (const part of createZip(entries)) parts.push(part)
  return Buffer.concat(parts)
}
/**
 * `Buffer.concat` may return a view into a larger pool; the copy has a buffer that holds the
 * archive and nothing else.
 */
const bufferOf = (bytes: Uint8Array) => new Uint8Array(bytes).buffer

// Compression starts above 64 bytes, and its result is kept only where it is shorter.
test.each([
  ['of 64 bytes', Buffer.alloc(64, 'a'), 0],
  ['that shrinks', Buffer.alloc(65, 'a'), 8],
  ['that does not', randomBytes(500), 0],
])('a file %s comes back, with the method that fits it', async (_case, data, method) => {
  const bytes = await archive({ name: 'été.txt', data })
  expect([bytes.readUInt16LE(8), bytes.readUInt32LE(10)]).toEqual([method, 0])
  // A comment may stand behind the archive.
  const read = readZip(bufferOf(Buffer.concat([bytes, Buffer.from('a comment')])))
  expect(Buffer.from((await read('été.txt'))!)).toEqual(data)
  expect(await read('other')).toBeUndefined()
})

test('what is no archive, or packed in another way, is refused', async () => {
  expect(await archive()).toHaveLength(22)
  expect(() => readZip(new ArrayBuffer(100))).toThrow('Not a valid ZIP file (EOCD not found).')
  const bytes = await archive({ name: 'a', data: 'text' })
  // Counted from the end: 22 bytes of end record, 47 of directory entry (46 and a name of one
  // letter), and in that the method at offset 10. The local header still says 0, so the reader
  // must go by the directory.
  bytes.writeUInt16LE(12, bytes.length - 22 - 47 + 10)
  await expect(readZip(bufferOf(bytes))('a')).rejects.toThrow('Unsupported compression method: 12')
})
