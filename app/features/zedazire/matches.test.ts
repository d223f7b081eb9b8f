// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import { codedError } from '../../core/errors'
import { saveResult } from './matches'
import type { MatchesViewModel } from './matches.vm'

test.each([
  ['waits for the network', new TypeError('Failed to fetch'), true],
  ['waits for a server that is slow', new DOMException('No answer', 'TimeoutError'), true],
  ['tells a refusal', codedError('FORBIDDEN', 'Forbidden', { status: 403 }), 'Forbidden'],
])('the correction of a result that nobody can look into %s', async (_name, failure, outcome) => {
  // Reading the match fails with the given error, and the stub hands back what the callback
  // answers.
  const vm = {
    readMatch: () => Promise.reject(failure),
    saveResult: (_duel: MatchDuel, mayEnter: (entry: object) => Promise<boolean>) => mayEnter({}),
  } as unknown as MatchesViewModel
  // One side has won already: for an undecided match the callback would agree before reading
  // anything.
  const saving = saveResult(vm, { sides: [{ winLose: 1 }, { winLose: 0 }] } as MatchDuel)
  // A rethrown error is reduced to its message, so one expectation fits both outcomes.
  expect(await saving.catch(({ message }) => message)).toBe(outcome)
})
