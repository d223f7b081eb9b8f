// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { copyText } from '../../../core/ui/copy-text'
import { saveFile } from '../../../core/ui/save-file'
import { createTossStore } from './toss.store'
import { createTossViewModel } from './toss.vm'

// With both mocked, nothing is really copied or saved, and the calls can be read.
vi.mock('../../../core/ui/copy-text')
vi.mock('../../../core/ui/save-file')

/**
 * Here t gives back the fallback text, so the messages below are the English ones.
 */
const app = {
  t: (_key: string, text: string) => text,
  notify: { success: vi.fn(), error: vi.fn() },
} as unknown as ModuleBridgeContext
const start = () => createTossViewModel({ app, store: createTossStore() })

const lastSaved = () => new TextDecoder().decode(vi.mocked(saveFile).mock.lastCall![0].bytes as Uint8Array)

test('tells of a prepared toss its seal alone, and once it is revealed all that proves it', async () => {
  const toss = start()
  toss.updateForm({ mode: 'draw', optionsText: 'Anna, Ben, Cleo' })
  await toss.prepare()
  // The state holds seed and nonce from the start; only what is copied or saved has to keep them
  // back.
  const { seed, nonce, commitment } = toss.state.current!
  // Gathers all that leaves: the copied text, the saved content and the file's name.
  const tell = async () => {
    await toss.copyProof()
    toss.exportCurrentJson()
    return [vi.mocked(copyText).mock.lastCall![0], lastSaved(), vi.mocked(saveFile).mock.lastCall![0].name].join()
  }
  const sealed = await tell()
  expect(sealed).toContain(commitment)
  expect(sealed).not.toContain(seed)
  // Part of the nonce would already tell something, so its first eight characters are looked for.
  expect(sealed).not.toContain(nonce.slice(0, 8))

  await toss.reveal()
  const proof = toss.state.proofText
  expect(proof).toContain(seed)

  // Has a store of its own, so the history can reach it only through what was kept.
  const elsewhere = start()
  expect(elsewhere.state.history).toMatchObject([{ commitment }])
  expect(await elsewhere.verifyProofText(proof)).toMatchObject({ ok: true })
  // Picks an option that was not drawn, so the forged result is a possible one.
  const others = toss.state.current!.options.filter((option) => !proof.includes(`"result": "${option}"`))
  const forged = proof.replace(/"result": "\w+"/, `"result": "${others[0]}"`)
  expect(await elsewhere.verifyProofText(forged)).toMatchObject({ ok: false })
  expect(elsewhere.state.error).toContain('The proof is wrong')
  // Cut short, the text is no longer JSON and fails in parsing, before any proof is checked.
  await elsewhere.verifyProofText(proof.slice(0, -20))
  expect(elsewhere.state.error).toContain('no whole proof')
})

test('says what a draw lacks', async () => {
  const toss = start()
  // The empty part after the comma does not count, which leaves one option.
  toss.updateForm({ mode: 'draw', optionsText: 'Anna,' })
  await toss.prepare()
  expect(toss.state).toMatchObject({ current: null, isBusy: false, error: 'Enter at least two options.' })
})
