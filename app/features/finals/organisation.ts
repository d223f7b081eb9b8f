import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import type { FinalsViewModel } from './finals.vm'

interface OrganisationTool {
  id: string
  label: string
  /** Opens its dialog; the screen reads the event again once that is done. */
  open: () => Promise<unknown>
}

/** What is organised around an event's bracket, each in a dialog of its own. */
export function organisationTools(_vm: FinalsViewModel, _detail: BracketDetail): OrganisationTool[] {
  return []
}
