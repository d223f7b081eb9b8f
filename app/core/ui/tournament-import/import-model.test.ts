/*
 * Tests the import model without a dialog, against a service made of stubs. A file goes through
 * preview, code check and import, and the tests read the model's state along with the codes that
 * reached the import stub. Some stubs hold their answers back or fail, to show which file or code
 * counts when answers arrive late and what remains after a failure.
 */
import { expect, test, vi } from 'vitest'
import { createTournamentImport, type ImportOptions } from './import-model'

type Service = ImportOptions['tournamentService']

const CODES_IN_USE = ['TAKEN']

/**
 * Builds a fresh model on stubs, any of which a test may replace through changes. A test that
 * replaces importIanseoTournament cannot use codesImported, since that reads the calls of the
 * default stub.
 */
function createImport(changes: Partial<Service> = {}) {
  const importIanseoTournament = vi.fn<Service['importIanseoTournament']>(
    async ({ targetCode }) => ({ ToId: 7, ToCode: targetCode, _import: { tables: {} } }) as never,
  )
  const open = vi.fn(async () => {})
  const tournamentService: Service = {
    // The file's own text stands for its code.
    previewIanseoImport: async ({ file }) => {
      const targetCode = new TextDecoder().decode(file.bytes)
      return { targetCode, name: ' Cup ', startDate: '2026-05-01', endDate: '' } as never
    },
    checkCode: async ({ code }) => ({ code, available: !CODES_IN_USE.includes(code), id: null }),
    importIanseoTournament,
    ...changes,
  }
  // Lists the codes in the order of the import calls, so it shows both what was imported and how
  // often.
  const codesImported = () => importIanseoTournament.mock.calls.map(([{ targetCode }]) => targetCode)
  return { ...createTournamentImport({ tournamentService, show() {}, open }), open, codesImported }
}

const fileOf = (code: string, name = 'cup.ianseo') => new File([code], name)

// The second file holds no code, so its name without the extension serves instead:
// 'Open-2026.ianseo' becomes OPEN2026. The first shows that the extension's case does not matter.
test.each([
  ['cr13-001', 'cup.IANSEO', 'CR13001'],
  ['', 'Open-2026.ianseo', 'OPEN2026'],
])('a file with the code "%s" named %s is imported at once as %s', async (code, name, imported) => {
  const { modal, handleInstantImportFile, codesImported, open } = createImport()
  await handleInstantImportFile(fileOf(code, name))
  expect(codesImported()).toEqual([imported])
  expect(modal).toMatchObject({ state: 'success', detected: { code: imported, name: 'Cup' } })
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ ToId: 7 }))
})

test('a file whose code is taken waits for a free one, also while another is refused, and is imported once', async () => {
  const { modal, handleInstantImportFile, updateImportReplacementCode, commitInstantImport, codesImported } =
    createImport()
  await handleInstantImportFile(fileOf('TAKEN'))
  expect(modal).toMatchObject({ state: 'duplicateCode', codeValidation: 'duplicateCode' })
  // The code is still TAKEN, so this commit must import nothing; the list of imported codes
  // further down would show it.
  await commitInstantImport()
  // Refused for its last extension, .txt, and the file that was waiting keeps its place and its
  // code.
  await handleInstantImportFile(fileOf('X', 'club.ianseo.txt'))
  expect(modal).toMatchObject({ state: 'validationError', replacementCode: 'TAKEN' })
  expect(await updateImportReplacementCode('--')).toBe('invalidCode')
  await updateImportReplacementCode('ab-12 cd')
  // Two commits at once stand for a double click; the second must not import the file again.
  await Promise.all([commitInstantImport(), commitInstantImport()])
  expect(codesImported()).toEqual(['AB12CD'])
  expect(modal.state).toBe('success')
})

test('of a kit with several competitions, the chosen one is imported, under a free code', async () => {
  const inKit = [
    { id: 7, code: 'TAKEN', name: 'Cup', startDate: '2026-05-01', endDate: '' },
    { id: 3, code: 'OLD', name: 'Old', startDate: '2025-05-01', endDate: '' },
  ]
  const previewIanseoImport = async () => ({ inKit }) as never
  const { modal, chooseTournament, handleInstantImportFile, codesImported } = createImport({ previewIanseoImport })
  await handleInstantImportFile(fileOf('', 'kit.zip'))
  expect(modal).toMatchObject({ state: 'choosing', inKit })
  // OLD is free, so choosing it is enough to import it; no further commit is needed.
  await chooseTournament(inKit[1]!)
  expect(codesImported()).toEqual(['OLD'])
  await handleInstantImportFile(fileOf('', 'kit.zip'))
  await chooseTournament(inKit[0]!)
  // The kit's id is kept along with the question for a code, so that the competition chosen is
  // still known when a free code comes.
  expect(modal).toMatchObject({ state: 'duplicateCode', kitTournament: 7 })
})

test('the last code typed and the last file dropped count, unless it is given up, whichever answer comes first', async () => {
  const answers = new Map<string, () => void>()
  const { modal, handleInstantImportFile, updateImportReplacementCode, closeImportModal, codesImported } = createImport(
    {
      async checkCode({ code }) {
        // Codes that begin with SLOW wait until the test calls their entry in answers, which lets
        // it decide the order of the replies.
        if (code.startsWith('SLOW')) await new Promise<void>((answer) => answers.set(code, answer))
        return { code, available: code !== 'SLOW1', id: null }
      },
    },
  )
  const late = updateImportReplacementCode('slow1')
  await updateImportReplacementCode('free')
  answers.get('SLOW1')!()
  await late
  // SLOW1 is answered last and as taken, yet it must not overwrite the result for FREE, the code
  // typed after it.
  expect(modal).toMatchObject({ replacementCode: 'FREE', codeValidation: null })

  const first = handleInstantImportFile(fileOf('SLOW2'))
  // The file is read before its code is checked, so the test waits until the check is pending;
  // otherwise there would be no answer to release.
  await vi.waitUntil(() => answers.has('SLOW2'))
  await handleInstantImportFile(fileOf('SECOND'))
  answers.get('SLOW2')!()
  await first
  expect(codesImported()).toEqual(['SECOND'])

  const givenUp = handleInstantImportFile(fileOf('SLOW3'))
  await vi.waitUntil(() => answers.has('SLOW3'))
  closeImportModal()
  answers.get('SLOW3')!()
  await givenUp
  // SLOW3 turned out to be free, but the dialog was closed before the answer came, so the list is
  // the same as before.
  expect(codesImported()).toEqual(['SECOND'])
})

test('a code that somebody took meanwhile asks for another; any other failure is told', async () => {
  // A copy, because the import stub below adds codes and the other tests share the original list.
  const codes = [...CODES_IN_USE]
  const failure = new Error('The disk is full')
  const lost = Object.assign(new Error('HTTP 504'), { status: 504 })
  const { modal, handleInstantImportFile } = createImport({
    checkCode: async ({ code }) => ({ code, available: !codes.includes(code), id: null }),
    async importIanseoTournament({ targetCode }) {
      // LATE and SLOW pass the check and are in use by the time the import fails, while FREE stays
      // free. LATE and FREE fail with the same error, so the code in use is what makes the
      // difference between asking again and telling the failure.
      if (targetCode !== 'FREE') codes.push(targetCode!)
      throw targetCode === 'SLOW' ? lost : failure
    },
  })
  await handleInstantImportFile(fileOf('LATE'))
  expect(modal).toMatchObject({ state: 'duplicateCode', codeValidation: 'duplicateCode' })
  await handleInstantImportFile(fileOf('FREE'))
  expect(modal).toMatchObject({ state: 'error', failure })
  // It may be this file that has taken the code: under another one, the competition would stand there twice.
  await handleInstantImportFile(fileOf('SLOW'))
  expect(modal).toMatchObject({ state: 'error', failure: lost })
})
