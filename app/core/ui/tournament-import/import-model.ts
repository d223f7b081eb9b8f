import type { ImportReport } from '../../engine/tournament-files/import-report'
import type { ImportPreview } from '../../engine/tournament-files/tournament-importer'
import { contentOf, type FileContent } from '../../files'
import { isUnanswered } from '../../http/http-client'
import type { TournamentRepository } from '../../repositories/contracts'

/** What a file says of its competition, as the user reads it. */
export interface DetectedTournament {
  code: string
  name: string
  startDate: string
  endDate: string
}

export interface ImportModal {
  state: 'idle' | 'validationError' | 'parsing' | 'duplicateCode' | 'importing' | 'success' | 'error'
  file: FileContent | null
  detected: DetectedTournament | null
  /** The code under which the file is imported. */
  replacementCode: string
  codeValidation: 'invalidCode' | 'duplicateCode' | null
  /** Why reading or importing failed. */
  failure: unknown
  /** What was taken over and what not, once all is done. */
  report: ImportReport | null
}

const NO_FILE: Omit<ImportModal, 'state'> = {
  file: null,
  detected: null,
  replacementCode: '',
  codeValidation: null,
  failure: null,
  report: null,
}

const FILE_TYPES = /\.(ianseo|zip)$/i

export const cleanCode = (code: string) =>
  code
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 8)

const normalizeImportPreview = (preview: ImportPreview, fileName: string): DetectedTournament => ({
  code: cleanCode(preview.targetCode || fileName.replace(FILE_TYPES, '')),
  name: preview.name.trim(),
  startDate: preview.startDate.slice(0, 10),
  endDate: preview.endDate.slice(0, 10),
})

export type ImportedTournament = Awaited<ReturnType<TournamentRepository['importIanseoTournament']>>

export interface ImportOptions {
  tournamentService: Pick<TournamentRepository, 'previewIanseoImport' | 'importIanseoTournament' | 'checkCode'>
  /** Called after each change of the record. */
  show(): void
  /** Takes the user to what was imported. */
  open(tournament: ImportedTournament): unknown
}

/** Brings a competition in from a file: at once where its code is free, else under another that the user types. */
export function createTournamentImport({ tournamentService, show, open }: ImportOptions) {
  const modal: ImportModal = { state: 'idle', ...NO_FILE }
  const change = (changes: Partial<ImportModal>) => {
    Object.assign(modal, changes)
    show()
  }

  /** Unknown counts as free: the import itself refuses a code that is taken. */
  async function checkTournamentCodeAvailability(code: string): Promise<boolean | null> {
    if (!code) return null
    const answer = await tournamentService.checkCode({ code }).catch(() => null)
    return answer && !answer.available
  }

  let latestCode = 0

  /** Takes up what is typed. Answers may come in another order: the last code counts. */
  async function updateImportReplacementCode(typed: string) {
    const asked = ++latestCode
    const replacementCode = cleanCode(typed)
    change({ replacementCode, codeValidation: replacementCode ? null : 'invalidCode' })
    const isTaken = await checkTournamentCodeAvailability(replacementCode)
    if (asked === latestCode && isTaken) change({ codeValidation: 'duplicateCode' })
    return modal.codeValidation
  }

  async function commitInstantImport() {
    const { file, detected, replacementCode } = modal
    if (!file || !detected) return
    await updateImportReplacementCode(replacementCode)
    // Meanwhile another press may have begun it, or the user has gone on typing.
    const isCurrent = modal.file === file && modal.replacementCode === replacementCode
    if (!isCurrent || modal.codeValidation || modal.state === 'importing') return
    const overrides = { ...detected, code: replacementCode }
    change({ state: 'importing', detected: overrides })
    const sent = { file, targetCode: replacementCode, overrides, setCurrent: true }
    const tournament = await tournamentService.importIanseoTournament(sent).catch(refuse)
    if (!tournament) return
    change({ state: 'success', report: tournament._import, file: null })
    await open(tournament)
  }

  /** Somebody may have taken the code since it was looked up. */
  async function refuse(failure: unknown) {
    const isTaken = !isUnanswered(failure) && (await checkTournamentCodeAvailability(modal.replacementCode))
    change(
      isTaken ? { state: 'duplicateCode', codeValidation: 'duplicateCode' } : { state: 'error', failure, file: null },
    )
  }

  async function analyse(chosen: File): Promise<Partial<ImportModal>> {
    const file = await contentOf(chosen)
    const preview = await tournamentService.previewIanseoImport({ file })
    const detected = normalizeImportPreview(preview, chosen.name)
    const found = { file, detected, replacementCode: detected.code }
    if (!detected.code) return { ...found, state: 'duplicateCode', codeValidation: 'invalidCode' }
    const isTaken = preview.targetCodeExists || (await checkTournamentCodeAvailability(detected.code))
    return isTaken ? { ...found, state: 'duplicateCode', codeValidation: 'duplicateCode' } : found
  }

  let latestFile = 0

  /** Of files that come in quick succession the last one counts. */
  async function handleInstantImportFile(chosen: File) {
    if (modal.state === 'importing') return
    if (!FILE_TYPES.test(chosen.name.trim())) return change({ ...(!modal.file && NO_FILE), state: 'validationError' })
    const asked = ++latestFile
    change({ ...NO_FILE, state: 'parsing' })
    const found = await analyse(chosen).catch((failure: unknown) => ({ state: 'error' as const, failure }))
    if (asked !== latestFile) return
    change(found)
    if (modal.state === 'parsing') await commitInstantImport()
  }

  /** Gives up a file whose import has not begun. */
  function closeImportModal() {
    if (modal.state === 'importing') return
    latestFile++
    Object.assign(modal, NO_FILE, { state: 'idle' })
  }

  return { modal, handleInstantImportFile, updateImportReplacementCode, commitInstantImport, closeImportModal }
}
export type TournamentImport = ReturnType<typeof createTournamentImport>
