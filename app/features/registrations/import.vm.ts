import type { DirectiveList } from '../../core/engine/registration-import/import-fields'
import { DIRECTIVE_LISTS } from '../../core/engine/registration-import/import-fields'
import type { Directive, ParticipantImportRow } from '../../core/engine/registration-import/import-file'
import type { RegistrationImportStore } from '../../core/engine/registration-import/registration-import.store'
import { contentOf } from '../../core/files'
import { areAlike } from '../../core/records'

type Service = Pick<RegistrationImportStore, 'previewImportRegistrations' | 'commitImportRegistrations'>
export type ImportPreview = Awaited<ReturnType<Service['previewImportRegistrations']>>
export type ImportSummary = Awaited<ReturnType<Service['commitImportRegistrations']>>['summary']

/** A row or line of the preview; its texts can be corrected. */
export type PreviewItem = ImportPreview['rows' | DirectiveList][number]
const rawOf = ({ raw }: PreviewItem) => raw as Record<string, string>

/** Spreadsheet programs save the empty lines below a list, too. */
const isWritten = (row: ImportPreview['rows'][number]) => Object.values(rawOf(row)).some(Boolean)

export const createImportState = () => ({
  file: null as File | null,
  existingMode: 'insertOnly',
  autoNormalizeParticipationFlags: true,
  preview: null as ImportPreview | null,
  result: null as ImportSummary | null,
  /** What is under way. */
  loading: null as 'reading' | 'importing' | null,
  failure: null as unknown,
})
export type ImportState = ReturnType<typeof createImportState>

/** How many rows and lines can be imported, and how many of them are no archers. */
export function computeOverallImportCounts({ summary, ...preview }: ImportPreview) {
  const lines = DIRECTIVE_LISTS.map((list) => preview[`${list}Summary`])
  const sumOf = (count: 'total' | 'ready' | 'warnings' | 'errors') =>
    lines.reduce((total, line) => total + line[count], 0)
  return {
    ready: summary.ready + sumOf('ready'),
    warnings: summary.warnings + sumOf('warnings'),
    errors: summary.errors + sumOf('errors'),
    lines: sumOf('total'),
  }
}

/** Leads a file from its first check to the registrations. `draw` shows each step. */
export function createImport(service: Service, tournamentId: number, draw: () => void) {
  const state = createImportState()
  const options = () => ({
    tournamentId,
    existingMode: state.existingMode,
    autoNormalizeParticipationFlags: state.autoNormalizeParticipationFlags,
  })

  /** The rows and lines with their corrections. */
  function corrected(preview: ImportPreview) {
    const rows = preview.rows.filter(isWritten).map(({ rowIndex, raw }): ParticipantImportRow => ({ rowIndex, ...raw }))
    const lines = DIRECTIVE_LISTS.map((list) => [
      list,
      preview[list].map((line) => ({ directiveIndex: line.directiveIndex, ...line.raw }) as Directive),
    ])
    return { ...options(), rows, ...Object.fromEntries(lines) }
  }

  /** Answers whether all went well; what was there before stays after a failure. */
  async function run(loading: NonNullable<ImportState['loading']>, work: () => Promise<void>) {
    Object.assign(state, { loading, failure: null })
    draw()
    try {
      await work()
    } catch (failure) {
      state.failure = failure
    }
    state.loading = null
    draw()
    return !state.failure
  }

  async function runImportPreview() {
    const { file } = state
    if (!file) return
    await run('reading', async () => {
      let preview = await service.previewImportRegistrations({ ...options(), file: await contentOf(file) })
      if (!preview.rows.every(isWritten)) preview = await service.previewImportRegistrations(corrected(preview))
      // Another file may have been chosen meanwhile.
      if (state.file === file) state.preview = preview
    })
  }

  return {
    state,
    runImportPreview,

    chooseImportFile(file: File) {
      Object.assign(state, { file, preview: null })
      return runImportPreview()
    },

    async rerunImportPreview() {
      const { preview } = state
      if (!preview) return
      const asked = options()
      await run('reading', async () => {
        const answer = await service.previewImportRegistrations(corrected(preview))
        // Another option may have been chosen meanwhile.
        if (areAlike(asked, options())) state.preview = answer
      })
    },

    /** What becomes of each row depends on it. */
    chooseOption(option: Partial<Pick<ImportState, 'existingMode' | 'autoNormalizeParticipationFlags'>>) {
      Object.assign(state, option)
      return this.rerunImportPreview()
    },

    commitImportRows: () =>
      run('importing', async () => {
        const { summary } = await service.commitImportRegistrations(corrected(state.preview!))
        Object.assign(state, { result: summary, preview: null, file: null })
      }),

    correct(item: PreviewItem, name: string, text: string) {
      rawOf(item)[name] = text
    },

    resetImportDialogForm() {
      Object.assign(state, createImportState())
      draw()
    },
  }
}
