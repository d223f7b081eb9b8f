/*
 * Loads the list of printouts into the store and turns the score card form into the parameters of
 * a print request. Loading also fills in the distances of the competition, which the form sends
 * along later. Changes to the form and to the folded sections go through the store, and the
 * printing itself is left to the bridge's `prints`.
 */
import { messageOf } from '../../../core/errors'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import type { Printout, PrintoutSection } from '../../../core/modules/bridge/printouts'
import { work } from '../../../core/modules/module-kit'
import type { PrintsAdapterStore, ScorecardForm } from './prints-adapter.store'

/**
 * What sets one kind of score card apart from another. Flags that are left out are sent as empty
 * text.
 */
interface ScorecardMode {
  draw: string
  barcode?: boolean
  personalScore?: boolean
  filled?: boolean
}

export const SCORECARD_MODES = {
  standard: { draw: 'Complete', barcode: true },
  blank: { draw: 'Draw' },
  filled: { draw: 'CompleteTotals', personalScore: true, filled: true },
} satisfies Record<string, ScorecardMode>

/** The numbers of so many distances, of which there is at least one. */
export const distancesUpTo = (count?: number) =>
  Array.from({ length: Number(count) || 1 }, (_, index) => String(index + 1))

/**
 * A set flag travels as '1' and an unset or missing one as empty text.
 */
const flag = (isSet?: boolean) => (isSet ? '1' : '')

export function createPrintsAdapterViewModel({
  app,
  store,
}: {
  app: Pick<ModuleBridgeContext, 'ianseo'>
  store: PrintsAdapterStore
}) {
  const { prints } = app.ianseo
  const openPrintout = (printout: Printout) => prints.open(printout)
  return {
    store,
    // A getter, so that readers get the current state and not the one from when the view model was
    // made.
    get state() {
      return store.getState()
    },

    load: () =>
      work(
        store,
        'isLoading',
        async () => {
          const data = await prints.listPrintouts()
          // Without a known number of distances this gives ['1'], so at least one is sent.
          const distances = distancesUpTo(data.context?.numDistances)
          // The form is read after the wait, so what was typed while the list was loading is kept.
          // The distances are replaced by the full range.
          return { data, scorecardForm: { ...store.getState().scorecardForm, distances } }
        },
        messageOf,
      ),

    toggleSection(id: string) {
      // Works on a copy, as the set in the store is read-only. `delete` tells whether the id was
      // there: if so the section is now open, if not it is added and folds.
      const collapsedSections = new Set(store.getState().collapsedSections)
      if (!collapsedSections.delete(id)) collapsedSections.add(id)
      store.setState({ collapsedSections })
    },
    updateScorecardForm: (patch: Partial<ScorecardForm>) =>
      store.setState({ scorecardForm: { ...store.getState().scorecardForm, ...patch } }),

    openPrintout,
    // Combines three sources: the form from the store, the mode for the kind of card, and the
    // section for the path and the Beursault header and logos.
    submitScorecards({ path, isBeursault }: PrintoutSection, mode: ScorecardMode) {
      const { session, from, to, noEmpty, distances } = store.getState().scorecardForm
      // The names are those the receiving page expects. The brackets in 'ScoreDist[]' make PHP
      // read the repeated values as an array.
      const params = {
        chk_BlockAutoSave: '1',
        ScorePageHeaderFooter: '1',
        ScoreFlags: '1',
        ScoreHeader: flag(isBeursault),
        ScoreLogos: flag(isBeursault),
        x_Session: session,
        x_From: from,
        x_To: to,
        noEmpty: flag(noEmpty),
        ScoreDraw: mode.draw,
        ScoreBarcode: flag(mode.barcode),
        PersonalScore: flag(mode.personalScore),
        ScoreFilled: flag(mode.filled),
        'ScoreDist[]': distances,
      }
      openPrintout({ path: prints.resolveUrl(path), params })
    },
  }
}
export type PrintsAdapterViewModel = ReturnType<typeof createPrintsAdapterViewModel>
