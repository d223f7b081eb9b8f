/*
 * Checks how a stored competition is described as a pack with catalogs, rule blocks and warnings.
 * The cases share one bundle and alter spread copies of it, so they do not depend on their order.
 * With toMatchObject only the fields written out are compared.
 */
import { expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import type { TournamentBundle } from '../tournaments/tournament.store'
import { buildRulesBuilderBundle } from './rules-builder'

const rows = createCompetition({ individualEvents: 2, archers: 0 })
/**
 * The rows are regrouped under the bundle's own keys. Both events get the same distance and face,
 * which is what lets their classes share a block.
 */
const bundle = {
  tournament: { ...rows.Tournament[0], ToCode: 'Open 2025!', ToNumDist: 2 },
  classes: rows.Classes,
  divisions: rows.Divisions,
  events: rows.Events.map((event) => ({ ...event, EvDistance: '70', EvTargetSize: 122 })),
  event_class: rows.EventClass,
  tournament_distances: rows.TournamentDistances,
  target_faces: rows.TargetFaces,
  distance_info: rows.DistanceInformation,
} as unknown as TournamentBundle

test('categories that shoot the same stand in one block', () => {
  const { pack, catalogs, ruleBlocks, warnings } = buildRulesBuilderBundle(1, bundle)
  expect([pack.code, warnings]).toEqual(['open-2025', []])
  expect(catalogs.distances.filter(({ enabled }) => enabled)).toMatchObject([{ id: '70M', order: 11 }])
  expect(catalogs.targetFaces.filter(({ enabled }) => enabled)).toMatchObject([{ id: 'FACE_122', native: { tfId: 1 } }])
  expect(catalogs.series).toMatchObject([{ id: 'OUTDOOR_STANDARD', totalArrows: 36 }])
  // The two events differ only in class, so one block carries both classes and both event codes.
  expect(ruleBlocks).toMatchObject([
    {
      id: 'RULE_001',
      divisionIds: ['CL'],
      classIds: ['S1F', 'S1H'],
      distanceIds: ['70M'],
      targetFaceIds: ['FACE_122'],
      native: { eventCodes: ['CLS1F', 'CLS1H'] },
    },
  ])
})

test('several distances stand with their faces instead', () => {
  const [distance] = bundle.tournament_distances
  // A second distance of 50 metres is enough to empty distanceIds and fill numbered slots, each
  // with the events' 122 cm face.
  const tournament_distances = [{ ...distance!, TdDist2: 50 }]
  expect(buildRulesBuilderBundle(1, { ...bundle, tournament_distances }).ruleBlocks).toMatchObject([
    {
      distanceIds: [],
      distanceTargets: [
        { slot: 1, distanceId: '70M', targetFaceId: 'FACE_122' },
        { slot: 2, distanceId: '50M', targetFaceId: 'FACE_122' },
      ],
    },
  ])
})

test('in a hall the faces of a division are guessed', () => {
  // Two distances of 18 metres also change the series. The events name only a 40 cm size, yet the
  // block offers a second face beside it.
  const tournament_distances = bundle.tournament_distances.map((row) => ({ ...row, TdDist1: 18, TdDist2: 18 }))
  const events = bundle.events.map((event) => ({ ...event, EvDistance: '18', EvTargetSize: 40 }))
  const { catalogs, ruleBlocks } = buildRulesBuilderBundle(1, { ...bundle, tournament_distances, events })
  expect(catalogs.series).toMatchObject([{ id: 'INDOOR_2X30' }])
  expect(ruleBlocks).toMatchObject([{ targetFaceIds: ['FACE_40', 'TRISPOT_CLASSIC_40'] }])
})

test('a competition that does not exist has none', () => {
  // Keeps every key, with null for the competition and empty lists for the rest. The distances and
  // faces still counted below therefore come from the catalogs, not from rows.
  const nothing = Object.fromEntries(Object.keys(bundle).map((key) => [key, key === 'tournament' ? null : []]))
  const { pack, coverage, warnings } = buildRulesBuilderBundle(9, nothing as unknown as TournamentBundle)
  expect(pack).toMatchObject({ code: 'tournament_9_export', name: 'Tournament 9 Rules', locale: 'fr' })
  expect(coverage).toEqual({ classes: 0, divisions: 0, distances: 12, targetFaces: 10, series: 1, ruleBlocks: 0 })
  expect(warnings.map(({ code }) => code)).toEqual(['NO_CLASSES', 'NO_DIVISIONS', 'NO_RULE_BLOCKS'])
})
