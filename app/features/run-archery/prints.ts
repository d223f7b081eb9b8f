/*
 * Exports one list or form of the chosen race as a PDF. The race's identity and title are fixed at
 * the call; the data is then fetched when the export service asks for the description, and the
 * kind decides which builder receives it.
 */
import type { RaceView } from '../../core/engine/run-archery/race-view'
import type { DocumentDescription } from '../../core/pdf/description'
import { readBranding } from '../../core/pdf/score-card-context'
import { phaseName, poolName } from './race-texts'
import type { RunArcheryViewModel } from './run-archery.vm'

/**
 * The kind also becomes the last part of the file name.
 */
export type PrintKind = 'start' | 'spotters' | 'loops' | 'delays' | 'results'

/** The built-in sets have one athlete a target: then each sheet has its usual number of lines. */
const linesOf = (perTarget: number) => (perTarget > 1 ? perTarget : 0)

/** Prints a list or a form of the chosen race. */
export function printRace(kind: PrintKind, vm: RunArcheryViewModel) {
  const { t } = vm.i18n
  // An event must be chosen before this is called.
  const event = vm.event()!
  const phase = vm.phase()
  const id = [vm.tournamentId, event.team, event.code, phase] as const
  const raceTitle = `${event.name} · ${phaseName(t, phase)}`

  async function describe(): Promise<DocumentDescription> {
    // Loaded on demand, so the document builders are not needed until somebody prints.
    const lists = await import('../../core/pdf/documents/run-archery-lists')
    const forms = await import('../../core/pdf/documents/run-archery-forms')
    const { tournament, perTarget } = vm.state.overview!
    const race = { tournament, raceTitle, team: event.team > 0 }
    if (kind === 'start') {
      // A start list comes from the participants and returns before the race view is requested.
      // Places without an athlete are left out.
      const { rows } = await vm.saveService.stored(() => vm.service.participants(...id))
      return lists.buildStartListDocument({ ...race, rows: rows.filter(({ isIn, empty }) => isIn && !empty) }, t)
    }
    const view: RaceView = await vm.saveService.stored(() => vm.service.race(...id))
    const rows = view.rows.filter(({ empty }) => !empty)
    if (kind === 'results') {
      return lists.buildResultsDocument({ ...race, rows, phase, poolName: (pool) => poolName(t, phase, pool) }, t)
    }
    // Branding is read for the three forms alone.
    const form = { ...race, branding: await readBranding(vm, vm.tournamentId) }
    if (kind === 'loops') return forms.buildLoopReportDocument({ ...form, rows }, t)
    if (kind === 'delays') return forms.buildDelaysReportDocument({ ...form, perTarget: linesOf(perTarget) }, t)
    return forms.buildSpotterReportsDocument({ ...form, rows, format: view.format, perTarget: linesOf(perTarget) }, t)
  }
  return vm.pdfExportService.exportDocument(raceTitle, async () => ({
    description: await describe(),
    filename: `run-archery-${event.code}-${kind}.pdf`,
  }))
}
