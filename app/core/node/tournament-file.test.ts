/*
 * Checks how tournament files are unpacked and parsed, and which of the two reasons comes back for
 * one that cannot be read. The first tests call the reader directly, the last one goes through its
 * thread.
 */
import { deflateRawSync, deflateSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { openTournamentFile, readTournamentFile } from './tournament-file'

/** As older programs wrote it, in Latin-1. */
const content = Buffer.from(
  'a:2:{s:10:"Tournament";a:2:{s:6:"ToCode";s:3:"CUP";s:6:"ToName";s:3:"\xc9t\xe9";}s:6:"Photos";a:0:{}}and more',
  'latin1',
)
/**
 * The bytes c9 and e9 are É and é in Latin-1, so 'Été' has the three bytes that its length states.
 * The text after the last brace is ignored.
 */
const file = { tournament: { ToCode: 'CUP', ToName: 'Été' }, tables: { Photos: [] } }

// What fails to inflate is 'notCompressed': cut off, plain, or 30,000,000 bytes against the limit
// of 20,000,000. What inflates but does not parse is 'noTournament', such as the nested lists with
// their 9,000,000 bytes.
test.each([
  ['one by zlib', deflateSync(content), file],
  ['one by gzip', gzipSync(content), file],
  ['one by raw deflate', deflateRawSync(content), file],
  ['one that is cut off', deflateSync(content).subarray(0, 60), 'notCompressed'],
  ['none at all', content, 'notCompressed'],
  ['one of another value', deflateSync('a:1:{i:0;i:1;}'), 'noTournament'],
  ['one of an object', deflateSync('O:8:"stdClass":0:{}'), 'noTournament'],
  ['one of lists in lists without end', deflateSync('a:1:{i:0;'.repeat(1_000_000)), 'noTournament'],
  ['one of too many bytes', deflateSync(Buffer.alloc(30_000_000)), 'notCompressed'],
])('of compressions, %s gives what it should', (_name, bytes, expected) => {
  expect(readTournamentFile(bytes, false, 20_000_000)).toEqual(expected)
})

test('a file without compression is read where that is wanted', () => {
  expect(readTournamentFile(content, true)).toEqual(file)
})

test('a file whose values fill the memory does no harm', async () => {
  // About 18,000,000 bytes, which stays below the inflation limit, so it is the parsed values that
  // outgrow the thread's 30 megabytes.
  const hostile = deflateSync(`a:9999999:{${'i:1;a:1:{i:1;i:1;}'.repeat(1_000_000)}`)
  expect(await openTournamentFile(hostile, false, { inflatedBytes: 20_000_000, megabytes: 30 })).toBe('noTournament')
  // A proper file is still read afterwards: only the thread ended, not the program.
  expect(await openTournamentFile(deflateSync(content), false)).toEqual(file)
})
