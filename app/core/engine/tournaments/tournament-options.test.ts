/*
 * Runs one set of stored options and events through the menu computation and compares the whole
 * result, so a lost or extra option fails too.
 */
import { expect, test } from 'vitest'
import { computeIanseoTournamentOptions } from './tournament-options'

test('shows the menus that the events need, and leaves all other options alone', () => {
  const stored = {
    UseApi: 0,
    MenuFinIDo: false,
    MenuFinI: { GONE: true, CLS1H: false, KEPT: true },
    MenuFinTDo: true,
    MenuRobin: [],
  }
  // Type 5 puts ROBIN in the elimination lists as well as the round robin one; the blank code
  // enters none.
  const events = [
    { EvCode: 'CLS1F', EvTeamEvent: 0, EvFinalFirstPhase: 16 },
    { EvCode: 'CLS1H', EvTeamEvent: 0 },
    { EvCode: 'KEPT', EvTeamEvent: 0 },
    { EvCode: 'ROBIN', EvTeamEvent: 0, EvElimType: 5 },
    { EvCode: 'CLS1F', EvTeamEvent: 1, EvNumQualified: 8 },
    { EvCode: ' ', EvTeamEvent: 0, EvFinalFirstPhase: 16 },
  ]
  // GONE drops out of MenuFinI because no event has it, CLS1H because it was off; KEPT stays
  // though it has no finals.
  expect(computeIanseoTournamentOptions(stored, { ToUseHHT: 1 }, events)).toEqual({
    UseApi: 0,
    MenuHHT: true,
    MenuElimDo: true,
    MenuElimOn: true,
    MenuElim1: { ROBIN: true },
    MenuElim2: { ROBIN: true },
    MenuElimPoolDo: false,
    MenuElimPool: {},
    MenuFinIDo: true,
    MenuFinIOn: true,
    MenuFinI: { KEPT: true, CLS1F: true },
    MenuFinTDo: true,
    MenuFinTOn: true,
    MenuFinT: { CLS1F: true },
    MenuRobinDo: true,
    MenuRobinOn: true,
    MenuRobin: { ROBIN: true },
  })
})
