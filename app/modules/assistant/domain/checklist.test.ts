/*
 * Checks the rules of the checklist against the catalogue itself, and the scan that feeds them.
 * One small competition is counted by buildMetrics and its figures go through evaluateChecklist,
 * so both are tested together. As the expected ids and totals come from the catalogue, adding or
 * removing a task there changes the numbers here.
 */
import { expect, test } from 'vitest'
import { ASSISTANT_ITEMS } from './catalog'
import { applyDomainEvent, buildSummary, evaluateChecklist, getItemsByPhase } from './checklist'
import { buildMetrics, scanAssistantMetrics } from './metrics'

/**
 * Meets all six checks: both entries have a target, one of the two scores is scored and ranked,
 * and one of the two officials is a judge.
 */
const competition = {
  tournament: { ToName: 'Indoor', ToCode: 'IND1' },
  entries: [{ QuTargetNo: '001A' }, { QuTargetNo: '001B' }],
  scores: [
    { QuScore: 560, QuClRank: 1 },
    { QuScore: 0, QuClRank: 0 },
  ],
  officials: [{ role: 'Responsible Judge' }, { role: 'Speaker' }],
}

const automaticOf = (given: Parameters<typeof evaluateChecklist>[0]) =>
  evaluateChecklist(given)
    .filter(({ isAutomatic }) => isAutomatic)
    .map(({ id }) => id)

test('ticks by itself what the competition shows and what was noted', () => {
  expect(automaticOf({ metrics: buildMetrics(competition) })).toEqual([
    'tournament.identity.confirmed',
    'judge.responsible.declared',
    'entries.imported',
    'field.assigned',
    'qualification.scored',
    'results.checked',
  ])
  const events = applyDomainEvent([], { type: 'export.federal.generated' })
  expect(automaticOf({ events })).toEqual(['ffta.export.generated'])
  // Without a type the very same list comes back, hence toBe and not toEqual.
  expect(applyDomainEvent(events, {})).toBe(events)
})

// The other entry keeps its target, so one assigned entry out of two is too few for the check.
test.each(['000', '0', ' '])('target %j is none', (QuTargetNo) => {
  const metrics = buildMetrics({ ...competition, entries: [{ QuTargetNo: '001A' }, { QuTargetNo }] })
  expect(automaticOf({ metrics })).not.toContain('field.assigned')
})

test('what somebody has chosen wins', () => {
  const statuses = { 'results.checked': 'done', 'awards.ordered': 'na' } as const
  const items = evaluateChecklist({ metrics: buildMetrics(competition), statuses })
  expect(items.find(({ id }) => id === 'results.checked')).toMatchObject({
    status: 'done',
    isDone: true,
    isAutomatic: false,
    autoPassed: true,
  })
  // The seven are the six that the competition meets and 'awards.ordered', which is not needed: 7
  // of 25 is 28 percent. As that one is optional, 6 of 19 mandatory items are done, 31.6 percent
  // rounded to 32, and 13 remain.
  expect(buildSummary(items)).toEqual({
    total: 25,
    done: 7,
    percent: 28,
    mandatory: 19,
    mandatoryDone: 6,
    mandatoryPercent: 32,
    remainingMandatory: 13,
  })
  expect(getItemsByPhase(ASSISTANT_ITEMS).map(({ items }) => items.length)).toEqual([15, 5, 5])
})

const read = (answer: unknown) => async () => answer

test('reads the selected competition, and fails with what it reads', async () => {
  // The rejected request does not fail the scan: the figures are then counted from the lists.
  const data = {
    request: () => Promise.reject(new Error('unknown')),
    tournament: { getCurrent: read(competition.tournament) },
    entries: { list: read([...competition.entries, { EnAthlete: 0 }]) },
    scores: { readQualificationScores: read(competition.scores) },
  }
  // The entry with EnAthlete 0 is not counted, and without officials in the data there are 0
  // judges.
  const counted = { tournamentName: 'Indoor', entryCount: 2, assignedEntryCount: 2, responsibleJudgeCount: 0 }
  expect(await scanAssistantMetrics({ data })).toMatchObject(counted)
  const officials = { list: read(competition.officials) }
  expect(await scanAssistantMetrics({ data: { ...data, officials } })).toMatchObject({ responsibleJudgeCount: 1 })
  expect(await scanAssistantMetrics({ data: { request: read({ totalEntryCount: 7 }) } })).toMatchObject({
    entryCount: 7,
    totalEntryCount: 7,
    scoredEntryCount: 0,
  })
  // Officials that can be asked for but fail to load do fail the scan, unlike absent ones.
  const offline = () => Promise.reject(new Error('offline'))
  await expect(scanAssistantMetrics({ data: { ...data, officials: { list: offline } } })).rejects.toThrow('offline')
})
