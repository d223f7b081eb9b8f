import type { ImportReport } from '../../engine/tournament-files/import-report'
import type { KitTournament } from '../../engine/tournament-files/tournament-file'
import { contentOf, type FileContent } from '../../files'
import { isLost } from '../../http/save-failures'
import type { TournamentRepository } from '../../repositories/contracts'

/** What a file says of its competition, as the user reads it. */
export interface DetectedTournament {
  code: string
  name: string
  startDate: string
  endDate: string
}

export interface ImportModal {
  state: 'idle' | 'validationError' | 'parsing' | 'choosing' | 'duplicateCode' | 'importing' | 'success' | 'error'
  file: FileContent | null
  /** What a recovery kit holds: its user says which one is meant. */
  inKit: KitTournament[] | null
  kitTournament?: number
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
  inKit: null,
  kitTournament: undefined,
  detected: null,
  replacementCode: '',
  codeValidation: null,
  failure: null,
  report: null,
}

const FILE_TYPES = /\.(ianseo|zip|sqlite)$/i

export const cleanCode = (code: string) =>
  code
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 8)

const detectedIn = ({ code, name, startDate, endDate }: DetectedTournament): DetectedTournament => ({
  code: cleanCode(code),
  name: name.trim(),
  startDate: startDate.slice(0, 10),
  endDate: endDate.slice(0, 10),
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
    const { file, kitTournament, detected, replacementCode } = modal
    if (!file || !detected) return
    await updateImportReplacementCode(replacementCode)
    // Meanwhile another press may have begun it, or the user has gone on typing.
    const isCurrent = modal.file === file && modal.replacementCode === replacementCode
    if (!isCurrent || modal.codeValidation || modal.state === 'importing') return
    const overrides = { ...detected, code: replacementCode }
    change({ state: 'importing', detected: overrides })
    const sent = { file, kitTournament, targetCode: replacementCode, overrides, setCurrent: true }
    const tournament = await tournamentService.importIanseoTournament(sent).catch(refuse)
    if (!tournament) return
    change({ state: 'success', report: tournament._import, file: null })
    await open(tournament)
  }

  /** Somebody may have taken the code since it was looked up. */
  async function refuse(failure: unknown) {
    const isTaken = !isLost(failure) && (await checkTournamentCodeAvailability(modal.replacementCode))
    change(
      isTaken ? { state: 'duplicateCode', codeValidation: 'duplicateCode' } : { state: 'error', failure, file: null },
    )
  }

  /** Asks for another code where that of the competition is none, or taken. */
  async function withCode(found: DetectedTournament, isKnownAsTaken = false): Promise<Partial<ImportModal>> {
    const detected = detectedIn(found)
    const meant = { detected, replacementCode: detected.code }
    if (!detected.code) return { ...meant, state: 'duplicateCode', codeValidation: 'invalidCode' }
    const isTaken = isKnownAsTaken || (await checkTournamentCodeAvailability(detected.code))
    return isTaken ? { ...meant, state: 'duplicateCode', codeValidation: 'duplicateCode' } : meant
  }

  async function analyse(chosen: File): Promise<Partial<ImportModal>> {
    const file = await contentOf(chosen)
    const preview = await tournamentService.previewIanseoImport({ file })
    const { inKit = [], targetCode, targetCodeExists } = preview
    if (inKit.length > 1) return { file, inKit, state: 'choosing' }
    const code = targetCode || chosen.name.replace(FILE_TYPES, '')
    return { file, ...(await withCode({ ...preview, code }, targetCodeExists)) }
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

  /** Imports one of the competitions in a recovery kit. */
  async function chooseTournament(chosen: KitTournament) {
    const asked = ++latestFile
    change({ state: 'parsing', inKit: null, kitTournament: chosen.id })
    const found = await withCode(chosen)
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

  return {
    modal,
    handleInstantImportFile,
    chooseTournament,
    updateImportReplacementCode,
    commitInstantImport,
    closeImportModal,
  }
}
export type TournamentImport = ReturnType<typeof createTournamentImport>
