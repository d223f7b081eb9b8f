/*
 * Runs the federation export and its check against a real database in each dialect. A test changes
 * an in-memory competition, stores it, and then reads either the exported text, split into lines
 * and tab-separated columns, or the report on who is left out, unplaced or unfinished. Changes
 * must be made before storing, because the ranking is computed from the stored rows and the export
 * reads them back. The four header lines come before the archers, so most helpers skip them.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { type Competition, createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { Database } from '../../db/database'
import { rowOf } from '../../db/rows'
import { TournamentInvolved } from '../../db/schema/competition'
import { insertRows } from '../../db/statements'
import { createBracketStore } from '../finals/bracket.store'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { publicationChoice } from '../registrations/entry-privacy.store'
import { createPublicationStore } from './publication.store'

/**
 * The expected header shows where each type goes: 5 is the responsible judge, 20 and 1 are judges
 * in that order, and 30 appears in no line.
 */
const OFFICIALS = [
  { TiId: 1, TiType: 1, TiCode: '111A' },
  { TiId: 2, TiType: 20, TiCode: '222B' },
  { TiId: 3, TiType: 5, TiCode: '333C' },
  { TiId: 4, TiType: 30, TiCode: '444D' },
]

/** Eight women of one category and eight men of another, the better ones first. */
function competitionOfTwo() {
  const competition = createCompetition({ archers: 16, teamEvents: 0 })
  for (const [index, row] of competition.Qualifications.entries()) {
    // Scores fall by 10 an archer and both distances add up to the total: index 2 has 290 + 290 =
    // 580. Women have the even indexes and so the odd archer numbers, which gives them 600, 580,
    // 560 and so on, and the men 590, 570, 550.
    Object.assign(row, { QuScore: 600 - 10 * index, QuD1Score: 300 - 5 * index, QuD2Score: 300 - 5 * index })
  }
  // The number in the name is what the tests recognise an archer by, both in the file, where it is
  // in capitals, and in the report.
  for (const [index, entry] of competition.Entries.entries()) entry.EnFirstName = `Archer ${index + 1}`
  return competition
}

/** Of each archer's lines, by the number of the archer: start, place of the qualification, final place. */
async function placesIn(db: Database, lev = 'S') {
  const text = await textOf(db, lev)
  // Columns are 4 for the name, 50 for the start, 21 for the qualification and 47 for the final
  // place, so "11 1 3 3" is archer 11, first start, third in both.
  return text
    .split('\r\n')
    .slice(4)
    .map((line) => line.split('\t'))
    .map((columns) => [columns[4]!.replace('ARCHER ', ''), columns[50], columns[21], columns[47]].join(' '))
}

async function textOf(db: Database, lev = 'S') {
  const { bytes } = await createPublicationStore(db).exportFftaResults(1, { lev })
  return new TextDecoder().decode(bytes)
}

describe.each(DIALECTS)('the results for the federation on %s', (dialect) => {
  const db = useDatabase(dialect)
  let competition: Competition
  beforeEach(() => {
    // Tests alter these rows in place, so each one needs a fresh competition.
    competition = competitionOfTwo()
  })

  async function store(change: (competition: Competition) => void = () => {}) {
    change(competition)
    await insertCompetition(db, competition)
    const officials = OFFICIALS.map((row) => rowOf(TournamentInvolved, { TiTournament: 1, ...row }))
    await db.transaction(insertRows('TournamentInvolved', officials))
    // Must come last: the places are worked out from the scores just inserted.
    await recomputeQualificationRanking(db, 1)
  }

  test('have the columns that the federation reads', async () => {
    await store(({ Tournament, Entries, Qualifications, Countries }) => {
      // The space and the slash drop out of the file name, leaving 1300037. In the venue the
      // carriage return and the line feed are each replaced, which is why two slashes are
      // expected.
      Object.assign(Tournament[0]!, { ToCommitee: '13 00/037', ToVenue: 'Stade\r\nNord' })
      // A tab or line break inside a value would shift the columns or split the line, so both are
      // expected as spaces. The ß stays, because its capital form would be two letters.
      Object.assign(Entries[0]!, { EnCode: '123456a', EnFirstName: 'Weiß\tMüller', EnName: 'Zoé', EnCountry: 10001 })
      Object.assign(Qualifications[0]!, { QuGold: 20, QuXnine: 7 })
      Object.assign(Countries[0]!, { CoCode: '1300037', CoName: 'Arc\nClub' })
    })
    const { name } = await createPublicationStore(db).exportFftaResults(1, { lev: 'd' })
    expect(name).toBe('AT1300037.txt')
    const [version, responsible, judges, coaches, ...lines] = (await textOf(db, 'd')).split('\r\n')
    expect([version, responsible, judges, coaches]).toEqual([
      'VERSION : \tSTABLE.2026-03-01.rev-183\t',
      'RARBITRES\t333C',
      'ARBITRES\t222B\t111A',
      'ENTRAINEURS\t',
    ])
    // Exactly 16 also shows that no line break follows the last archer, as that would add an empty
    // line.
    expect(lines).toHaveLength(16)
    const line = lines.find((each) => each.includes('123456A'))!
    expect(line.split('\t')).toEqual([
      ...['T', 'D', 'I', '123456A', 'WEIß MÜLLER', 'ZOÉ', 'S1', 'S1', 'F', 'CL', '', 'ARC CLUB', '1300037'],
      ...['600', '0', '20', '7', '70', '122', '16/05/2026', 'Stade /  / Nord', '1', '300', '300', '', ''],
      ...Array.from({ length: 21 }, () => ''),
      ...['1', '1', 'CL', '1', '1'],
    ])
  })

  test('leave out whoever has no valid result, and say why', async () => {
    await store(({ Entries, Qualifications, Divisions }) => {
      Qualifications[0]!.QuIrmType = 15
      // Both the score and the arrows are cleared, so nothing shows that this archer has shot.
      Object.assign(Qualifications[2]!, { QuScore: 0, QuD1Arrowstring: '' })
      Entries[4]!.EnCountry = 0
      // No target face has this id, so the archer's face cannot be found.
      Entries[6]!.EnTargetFace = 77
      Entries[8]!.EnDivision = 'CO'
      // Only this division becomes para. The others keep the file at level S, where a para archer
      // does not belong; the five left out bring 16 down to 11.
      Divisions.find(({ DivId }) => DivId === 'CO')!.DivIsPara = 1
    })
    const report = await createPublicationStore(db).checkFftaResults(1)
    expect(report).toMatchObject({ level: 'S', exported: 11, hasResponsibleJudge: true })
    expect(Object.fromEntries(report.leftOut.map(({ name, reason }) => [name.split(' ')[1], reason]))).toEqual({
      1: 'invalidResult',
      3: 'noScore',
      5: 'noClub',
      7: 'noFace',
      9: 'para',
    })
    // Two who are better stay at their places.
    expect(await placesIn(db)).toContain('11 1 3 3')
  })

  test('take the faces that all competitions share, and the distances that name a category most closely', async () => {
    await store(({ TargetFaces, TournamentDistances }) => {
      TargetFaces[0]!.TfTournament = 0
      // The copied row names the women's category exactly, so they get 60 while the men keep 70
      // from the general row. Only the leading number of "60m-1" counts.
      TournamentDistances.push({ ...TournamentDistances[0]!, TdClasses: 'CLS1F', Td1: '60m-1', Td2: '60m-2' })
    })
    const distances = (await textOf(db))
      .split('\r\n')
      .slice(4)
      .map((line) => line.split('\t')[17])
    // A shared face that was not found would leave archers out, and there would be fewer lines.
    expect(distances).toHaveLength(16)
    expect(new Set(distances)).toEqual(new Set(['60', '70']))
  })

  test('where only para archers have shot, the file is theirs; who opposes publication is named', async () => {
    await store(({ Divisions }) => {
      for (const division of Divisions) division.DivIsPara = 1
    })
    await db.transaction([publicationChoice(db, 1, competition.Entries[0]!.EnId, true)])
    const report = await createPublicationStore(db).checkFftaResults(1)
    // All 16 are exported, so opposing publication removes nobody from this file. The space after
    // the number keeps ARCHER 11 from matching.
    expect(report).toMatchObject({ level: 'SP', exported: 16, opposed: [expect.stringContaining('ARCHER 1 ')] })
  })

  test('golds part those who would shoot off for the bracket, as long as nobody has drawn it', async () => {
    await store(({ Events, Qualifications }) => {
      // Four qualify, so the tie made below lies right across the last qualifying place.
      Object.assign(Events[0]!, { EvFinalFirstPhase: 2, EvNumQualified: 4 })
      const tied = { QuScore: 530, QuGold: 9, QuXnine: 2 }
      for (const index of [6, 8, 10]) Object.assign(Qualifications[index]!, tied)
      // Archers 7, 9 and 11 all have 530 behind three better women. Fewer golds put archer 7
      // sixth, while 9 and 11 are equal in golds and Xs too and share fourth place; archer 13
      // follows as seventh.
      Qualifications[6]!.QuGold = 3
    })
    expect(await placesIn(db)).toEqual(
      expect.arrayContaining(['5 1 3 3', '9 1 4 4', '11 1 4 4', '7 1 6 6', '13 1 7 7']),
    )
  })

  test('a finals group changes nobody’s place in the own event', async () => {
    await store(({ Events, EventClass: links }) => {
      Events.push({ ...Events[0]!, EvCode: 'MIX', EvEventName: 'Mixed', EvProgr: 9 })
      // Every category is linked to the second event as well, so men and women would be ranked
      // together there: archer 2, with 590, would come second and archer 3 third. The expected
      // places are those of their own categories.
      links.push(...links.map((link) => ({ ...link, EcCode: 'MIX' })))
    })
    expect((await placesIn(db)).slice(0, 2)).toEqual(['1 1 1 1', '3 1 2 2'])
    expect(await placesIn(db)).toContain('2 1 1 1')
  })

  test('the start that counts in an event is the first one, in whichever session it was', async () => {
    await store(({ Entries, Qualifications, DistanceInformation }) => {
      DistanceInformation.push(...DistanceInformation.map((row) => ({ ...row, DiSession: 2 })))
      // The first archer shoots a second time, and that result counts; the third one's second start does not.
      Object.assign(Entries[0]!, { EnIndFEvent: 0 })
      // The same code makes archers 1 and 9 one person with two starts. Only the entry of archer 9
      // takes part in the event, so that one becomes start 1 although it was shot in session 2.
      Object.assign(Entries[8]!, { EnCode: Entries[0]!.EnCode, EnIndFEvent: 1 })
      Object.assign(Entries[10]!, { EnCode: Entries[2]!.EnCode, EnIndFEvent: 0 })
      Object.assign(Entries[12]!, { EnIndFEvent: 0 })
      Object.assign(Entries[14]!, { EnStatus: 6 })
      for (const index of [8, 10]) Qualifications[index]!.QuSession = 2
    })
    const places = await placesIn(db)
    // With archer 1 out of the ranking, 580, 560 and 540 stand ahead of the 520 of archer 9, hence
    // fourth place. A start that does not count gets 99999 for both places.
    expect(places).toEqual(expect.arrayContaining(['3 1 1 1', '11 2 99999 99999', '1 2 99999 99999', '9 1 4 4']))
    // Start 2 here does not mean a second result: archer 13 has a single one, but it belongs to no
    // event.
    expect(places).toContain('13 2 99999 99999')
    const { unplaced } = await createPublicationStore(db).checkFftaResults(1)
    expect(unplaced.map(({ name, reason }) => [name.split(' ')[1], reason])).toEqual([
      ['1', 'secondStart'],
      ['11', 'secondStart'],
      ['13', 'noEvent'],
      ['15', 'mayNotShoot'],
    ])
  })

  test('archers without a licence are as many people as they are', async () => {
    await store(({ Entries }) => {
      // Two empty codes are equal, yet must not make archers 1 and 3 one person.
      Object.assign(Entries[0]!, { EnCode: '' })
      Object.assign(Entries[2]!, { EnCode: '' })
      Object.assign(Entries[4]!, { EnCode: 'MANUAL-0A1B2C3D4E5F' })
      // This archer keeps a code, but a licence is only written for FRA, so the column shows
      // 999999 as for the other three.
      Object.assign(Entries[6]!, { EnIocCode: 'BEL' })
    })
    const licences = (await textOf(db))
      .split('\r\n')
      .slice(4)
      .map((line) => line.split('\t')[3])
    expect(licences.filter((licence) => licence === '999999')).toHaveLength(4)
    expect(licences).toHaveLength(16)
    const { withoutLicence } = await createPublicationStore(db).checkFftaResults(1)
    expect(withoutLicence.map((name) => name.split(' ')[1])).toEqual(['1', '3', '5', '7'])
  })

  test('whoever lacks an arrow is named, but not whoever gave up or had no more to shoot', async () => {
    await store(({ Qualifications, TournamentDistances }) => {
      // The men have no second distance here, so the empty one of archer 2 is not a lack of
      // arrows.
      TournamentDistances.push({ ...TournamentDistances[0]!, TdClasses: 'CLS1H', Td2: '-' })
      Object.assign(Qualifications[1]!, { QuD2Score: 0, QuD2Arrowstring: '' })
      // Two arrows worth 19 and the 300 of the second distance make 319 for archer 1. Archer 3
      // gets the same first distance, but with a status that ends the shooting, and so is not
      // reported.
      const half = { QuD1Score: 19, QuD1Arrowstring: 'LJ', QuScore: 319 }
      Object.assign(Qualifications[0]!, half)
      Object.assign(Qualifications[2]!, half, { QuIrmType: 5 })
    })
    const { unfinished } = await createPublicationStore(db).checkFftaResults(1)
    expect(unfinished).toEqual([expect.stringContaining('ARCHER 1 ')])
  })

  test('whoever is alone in an event has no match to come', async () => {
    await store(({ Qualifications }) => {
      // Takes every man but archer 2 out of the ranking, which leaves nobody to meet him in a
      // match.
      for (const [index, row] of Qualifications.entries()) if (index % 2 && index > 1) row.QuIrmType = 10
    })
    const { openEvents } = await createPublicationStore(db).checkFftaResults(1)
    expect(openEvents).toEqual(['Arc classique Senior 1 Femme'])
  })

  test('a bracket gives the final places and its matches, and is named until it is shot to its end', async () => {
    await store(({ Entries }) => {
      // An opponent without a licence must show up as 999999 in the match columns of whoever met
      // her.
      Entries[2]!.EnCode = ''
    })
    const brackets = createBracketStore(db)
    const check = () => createPublicationStore(db).checkFftaResults(1)
    expect((await check()).openEvents).toHaveLength(2)
    await brackets.shootOff(1, 'CLS1F')
    async function win(matchNo: number, scores: readonly [number, number]) {
      // The two sides of a match have neighbouring numbers, the even one first.
      const sides = scores.map((score, side) => ({ matchNo: matchNo + side, score }))
      await brackets.enterMatch(1, 'CLS1F', matchNo, { sides, mode: 'result' })
    }
    const matchesOf = async (name: string) =>
      (await textOf(db))
        .split('\r\n')
        .map((line) => line.split('\t'))
        .find((columns) => columns[4] === name)!
        .slice(26, 47)
    // The bracket is drawn but nothing is shot, so the 21 match columns are still empty.
    expect((await matchesOf('ARCHER 1')).join('')).toBe('')
    // Quarter-finals come before semi-finals, since the winners fill the places of the next round.
    // The lower number wins each of these matches.
    for (const matchNo of [8, 10, 12, 14, 4, 6]) await win(matchNo, [6, 2])
    expect((await check()).openEvents).toHaveLength(2)
    await win(2, [6, 4])
    // Here the second side wins, so archer 1 loses the gold match and ends second after leading
    // the qualification.
    await win(0, [0, 6])
    expect((await check()).openEvents).toEqual(['Arc classique Senior 1 Homme'])

    const lines = (await textOf(db))
      .split('\r\n')
      .slice(4)
      .map((line) => line.split('\t'))
    const first = lines.find((columns) => columns[4] === 'ARCHER 1')!
    expect([first[21], first[47]]).toEqual(['1', '2'])
    const { Entries } = competition
    // Skipping nine columns leads to the quarter-final, at column 35. Each round has three:
    // points, an empty one and the opponent's licence. The bronze match stays empty for a
    // finalist.
    expect((await matchesOf('ARCHER 1')).slice(9)).toEqual([
      ...['6', '', Entries[14]!.EnCode],
      ...['6', '', Entries[8]!.EnCode],
      ...['', '', ''],
      ...['0', '', Entries[4]!.EnCode],
    ])
    const opponents = lines.flatMap((columns) => columns.slice(26, 47))
    expect([opponents.includes('999999'), opponents.includes('undefined')]).toEqual([true, false])
  })
})
