/*
 * Checks the toss domain through its exported functions, with the default crypto provider instead
 * of a stub. The digest written in plain TypeScript is compared with that of Node. One toss goes
 * the whole way from sealing through reveal and export to verification, then again with altered
 * copies of its proof.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { sha256 } from './sha256'
import {
  addHistoryItem,
  canonicalJson,
  createTossCommitment,
  exportProof,
  type GivenProof,
  normalizeOptions,
  revealToss,
  selectUnbiasedIndex,
  verifyTossProof,
} from './toss'

// At 55 bytes the padding still fits one block, at 56 it spills into a second, and 64 is a full
// block by itself.
test.each([0, 1, 55, 56, 64, 1000])('the digest of %i bytes is that of every browser', (length) => {
  const message = new Uint8Array(length).map((_, index) => index)
  expect(sha256(message)).toBe(createHash('sha256').update(message).digest('hex'))
})

test.each([
  [['Red', 'Blue', 'red', '', 'Green'], 'draw', ['Red', 'Blue', 'Green']],
  ['A, B\r\nC', 'draw', ['A', 'B', 'C']],
  [['X', 'Y'], 'coin', ['HEADS', 'TAILS']],
  [null, 'draw', []],
])('takes from %j for a %s the options %j', (input, mode, options) => {
  expect(normalizeOptions(input, mode)).toEqual(options)
})

test('a toss is drawn as it was sealed, and whoever changes its proof is found out', async () => {
  const prepared = await createTossCommitment({
    mode: 'draw',
    options: ['Lane 1', 'Lane 2', 'Lane 3'],
    label: 'Final “A”',
  })
  expect(prepared.id).toBe(`toss-${prepared.createdAt.replace(/\D/g, '')}-${prepared.nonce.slice(0, 8)}`)
  const proof: GivenProof = JSON.parse(JSON.stringify(exportProof(await revealToss({ commitment: prepared }))))
  expect(await verifyTossProof(proof)).toMatchObject({ ok: true, reason: '', revealed: { result: proof.result } })

  // The result is not under the seal, so a false one passes it and fails only in the comparison; a
  // changed option or label breaks the seal first. A proof that was only prepared has null as its
  // result.
  const changes: [GivenProof | null, string][] = [
    [null, 'Missing proof.'],
    [{}, 'Missing commitment seed.'],
    [{ ...proof, result: 'Lane 4' }, 'Result mismatch.'],
    [{ ...proof, options: ['Lane 1', 'Lane 2', 'Lane 4'] }, 'Commitment verification failed.'],
    [{ ...proof, label: 'Final B' }, 'Commitment verification failed.'],
    [exportProof(prepared), 'Result mismatch.'],
  ]
  for (const [changed, reason] of changes) expect(await verifyTossProof(changed)).toMatchObject({ ok: false, reason })
})

test.each([
  [['A'], 'At least two options are required.'],
  [Array.from({ length: 257 }, (_, index) => index), 'A draw cannot contain more than 256 options.'],
])('refuses options that nobody can draw among', async (options, reason) => {
  await expect(createTossCommitment({ mode: 'draw', options })).rejects.toThrow(reason)
})

// With 3 options the limit is 256 - 256 % 3 = 255: ff is passed over and 02 gives 2. In ffff no
// byte is below it, so the first one counts, and 255 % 3 = 0.
test.each([
  ['ff02', 3, 2],
  ['ffff', 3, 0],
  ['fe00', 2, 0],
  ['0501', 256, 5],
])('the digest %s points among %i options to number %i', (digest, count, index) => {
  expect(selectUnbiasedIndex(digest, count)).toBe(index)
})

test('writes JSON that comes out the same everywhere', () => {
  expect(canonicalJson({ b: [1, { d: 'é\n', c: undefined }], a: null })).toBe('{"a":null,"b":[1,{"d":"é\\n"}]}')
})

test('keeps the fifty newest tosses', async () => {
  const proof = exportProof(await createTossCommitment({ mode: 'coin' }))!
  const history = addHistoryItem(Array(50).fill(proof), { ...proof, id: 'new' })
  expect([history.length, history[0]!.id]).toEqual([50, 'new'])
})
