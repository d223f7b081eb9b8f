/*
 * Makes the rows of a whole competition from a few numbers, so that tests and pictures have
 * realistic data. Three builders each give a part: the frame with sessions, distances and places;
 * the divisions, classes and events; and the clubs and archers with their arrows. They fit
 * together through the tournament's id, the same list of categories and the same count of places
 * per session. Nothing touches the database until the rows, perhaps changed by the test, are
 * inserted in one transaction.
 */
import type { Database } from '../../app/core/db/database'
import { rowOf } from '../../app/core/db/rows'
import { DistanceInformation, Session, Tournament, TournamentDistances } from '../../app/core/db/schema/competition'
import { Classes, Divisions, EventClass, Events } from '../../app/core/db/schema/events'
import { Countries, Entries } from '../../app/core/db/schema/participants'
import { Qualifications } from '../../app/core/db/schema/qualification'
import { TargetFaces } from '../../app/core/db/schema/targets'
import { insertRows } from '../../app/core/db/statements'
import { scoreArrowString } from '../../app/core/engine/scoring/arrows'
import { placeNumber } from '../../app/core/engine/sessions/session-places'
import { CLUBS, FAMILY_NAMES, MEN, TOWNS, WOMEN } from '../../app/features/design/french-names'
import { createRandom, shoot } from './shooting'

export interface CompetitionOptions {
  /** Entries and clubs of competitions with other ids have other ids too. */
  tournamentId?: number
  archers?: number
  /** At most 42, one for each division and class. */
  individualEvents?: number
  /** Each takes the women and the men of one age: in turns a team of three, or a mixed pair. */
  teamEvents?: number
  /** How many of the 36 arrows of each distance everybody has shot. */
  arrows?: number
}

const DAY = '2026-05-16'
const ENDS = 6
const ARROWS = 6
const TARGETS = 30
const LETTERS = ['A', 'B', 'C', 'D']
/**
 * Only sets how many clubs there are, 24 archers giving three; it does not limit how many archers
 * one club gets.
 */
const CLUB_SIZE = 8

const DIVISIONS = [
  { code: 'CL', name: 'Arc classique', spread: 1.5 },
  { code: 'CO', name: 'Arc à poulies', spread: 0.8 },
  { code: 'BB', name: 'Arc nu', spread: 2.6 },
]
const AGES = [
  { code: 'S1', name: 'Senior 1', from: 21, to: 39 },
  { code: 'S2', name: 'Senior 2', from: 40, to: 59 },
  { code: 'S3', name: 'Senior 3', from: 60, to: 99 },
  { code: 'U21', name: 'U21', from: 18, to: 20 },
  { code: 'U18', name: 'U18', from: 15, to: 17 },
  { code: 'U15', name: 'U15', from: 13, to: 14 },
  { code: 'U13', name: 'U13', from: 11, to: 12 },
]
/**
 * Women come first. Team events read two neighbouring categories as women and men, so this order
 * must stay.
 */
const SEXES = [
  { code: 'F', name: 'Femme', sex: 1, givenNames: WOMEN },
  { code: 'H', name: 'Homme', sex: 0, givenNames: MEN },
]
/**
 * Both sexes of an age stand side by side: S1F, S1H, S2F, S2H and so on, 14 in all.
 */
const CLASSES = AGES.flatMap((age) => SEXES.map((sex) => ({ code: age.code + sex.code, age, sex })))
/**
 * Three divisions of 14 classes make 42. A competition takes the first of them, so up to 14 events
 * are all in division CL.
 */
const CATEGORIES = DIVISIONS.flatMap((division) => CLASSES.map((archerClass) => ({ division, ...archerClass })))
type Category = (typeof CATEGORIES)[number]

/**
 * Counts from 1, as the numbers in the rows do: 3 gives 1, 2, 3, and 0 gives an empty list.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

function competitionRows(tournamentId: number, sessions: number) {
  const sessionRows = upTo(sessions).map((SesOrder) =>
    rowOf(Session, {
      SesTournament: tournamentId,
      SesOrder,
      SesType: 'Q',
      SesName: `Départ ${SesOrder}`,
      SesTar4Session: TARGETS,
      SesAth4Target: LETTERS.length,
      SesDtStart: `${DAY} 09:00:00`,
      SesDtEnd: `${DAY} 12:00:00`,
    }),
  )
  // The keys are names of tables, used as they are for inserting. Each session gets 30 targets
  // with 4 letters, thus 120 places, numbered by the same function as the places of the archers,
  // so that the two match.
  return {
    Tournament: [
      rowOf(Tournament, {
        ToId: tournamentId,
        ToType: 3,
        ToCode: `TEST${tournamentId}`,
        ToName: 'Grand Prix du Val de Loire',
        ToNameShort: 'GP Val de Loire',
        ToComDescr: "Arc Club d'Orléans",
        ToWhere: 'Orléans',
        ToVenue: 'Stade des Trois Rivières',
        ToCountry: 'FRA',
        ToIocCode: 'FRA',
        ToTimeZone: '+02:00',
        ToWhenFrom: DAY,
        ToWhenTo: DAY,
        ToNumSession: sessions,
        ToLocRule: 'FR',
        ToNumDist: 2,
        ToNumEnds: ENDS,
        ToMaxDistScore: 10 * ENDS * ARROWS,
        ToCategory: 1,
        ToGolds: '10+X',
        ToXNine: 'X',
        ToGoldsChars: 'KL',
        ToXNineChars: 'K',
      }),
    ],
    Session: sessionRows,
    DistanceInformation: sessionRows.flatMap(({ SesOrder }) =>
      [1, 2].map((DiDistance) =>
        rowOf(DistanceInformation, {
          DiTournament: tournamentId,
          DiSession: SesOrder,
          DiDistance,
          DiType: 'Q',
          DiEnds: ENDS,
          DiArrows: ARROWS,
          DiDay: DAY,
          DiStart: DiDistance === 1 ? '09:30:00' : '10:45:00',
        }),
      ),
    ),
    TournamentDistances: [
      rowOf(TournamentDistances, {
        TdClasses: '%',
        TdType: 3,
        TdTournament: tournamentId,
        Td1: '70m-1',
        Td2: '70m-2',
        TdDist1: 70,
        TdDist2: 70,
      }),
    ],
    TargetFaces: [
      rowOf(TargetFaces, {
        TfId: 1,
        TfTournament: tournamentId,
        TfName: '~Default',
        TfClasses: '%',
        TfDefault: '1',
        TfT1: 5,
        TfW1: 122,
        TfT2: 5,
        TfW2: 122,
      }),
    ],
    AvailableTarget: sessionRows.flatMap(({ SesOrder }) =>
      upTo(TARGETS).flatMap((target) =>
        LETTERS.map((letter) => ({
          AtTournament: tournamentId,
          AtTargetNo: placeNumber(SesOrder, target, letter),
          AtSession: SesOrder,
          AtTarget: target,
          AtLetter: letter,
        })),
      ),
    ),
  }
}

/**
 * Eliminations and finals are shot in the same format.
 */
const matchFormat = (ends: number, arrows: number, shootOff: number) => ({
  EvElimEnds: ends,
  EvElimArrows: arrows,
  EvElimSO: shootOff,
  EvFinEnds: ends,
  EvFinArrows: arrows,
  EvFinSO: shootOff,
})

/** The bracket that so many archers or teams fill, up to the given first phase; none below a semi-final. */
function bracket(entrants: number, largestPhase: number) {
  // Tries the largest phase first and takes the first that can be filled. With 12 archers and a
  // limit of 16, phases 16 and 8 would need 32 and 16, so it is 4 with 8 qualified. Fewer than
  // four entrants give 0 for both.
  const phase = [16, 8, 4, 2].find((matches) => matches <= largestPhase && 2 * matches <= entrants) ?? 0
  return { EvFinalFirstPhase: phase, EvNumQualified: 2 * phase }
}

/**
 * The archers per event are rounded down, so no bracket asks for more than its event has: 22
 * archers in 4 events count as 5 each, which gives phase 2 with 4 qualified.
 */
function ruleRows(tournamentId: number, categories: readonly Category[], teamEvents: number, archersPerEvent: number) {
  const individual = categories.map((category, index) => ({
    event: rowOf(Events, {
      EvCode: category.division.code + category.code,
      EvTeamEvent: 0,
      EvTournament: tournamentId,
      EvEventName: `${category.division.name} ${category.age.name} ${category.sex.name}`,
      EvProgr: index + 1,
      EvMatchMode: Number(category.division.code !== 'CO'),
      ...bracket(archersPerEvent, 16),
      ...matchFormat(5, 3, 1),
    }),
    classes: [{ category, EcTeamEvent: 0, EcNumber: 1 }],
  }))
  const team = upTo(teamEvents).map((number) => {
    // Event 1 takes categories 0 and 1, event 2 takes 2 and 3. There must therefore be at least
    // twice as many individual events as team events.
    const [women, men] = categories.slice(2 * number - 2) as [Category, Category]
    // Odd numbers are teams of three, with both classes in group 1 and three archers from it. Even
    // numbers are pairs, with the women in group 1, the men in group 2 and one archer from each.
    const isMixed = number % 2 === 0
    return {
      event: rowOf(Events, {
        EvCode: women.division.code + women.age.code + (isMixed ? 'X' : 'T'),
        EvTeamEvent: 1,
        EvTournament: tournamentId,
        EvEventName: `${women.division.name} ${women.age.name} ${isMixed ? 'double mixte' : 'par équipe'}`,
        EvProgr: number,
        EvMixedTeam: Number(isMixed),
        EvMaxTeamPerson: isMixed ? 2 : 3,
        EvMatchMode: Number(women.division.code !== 'CO'),
        ...bracket(Math.floor(archersPerEvent / 3), 4),
        ...(isMixed ? matchFormat(4, 4, 2) : matchFormat(4, 6, 3)),
      }),
      classes: [women, men].map((category, index) => ({
        category,
        EcTeamEvent: isMixed ? index + 1 : 1,
        EcNumber: isMixed ? 1 : 3,
      })),
    }
  })
  const all = [...individual, ...team]
  // Divisions and classes are complete even if few are used; events exist only for the chosen
  // categories.
  return {
    Divisions: DIVISIONS.map(({ code, name }, index) =>
      rowOf(Divisions, { DivId: code, DivTournament: tournamentId, DivDescription: name, DivViewOrder: index + 1 }),
    ),
    Classes: CLASSES.map(({ code, age, sex }, index) =>
      rowOf(Classes, {
        ClId: code,
        ClTournament: tournamentId,
        ClDescription: `${age.name} ${sex.name}`,
        ClViewOrder: index + 1,
        ClAgeFrom: age.from,
        ClAgeTo: age.to,
        ClValidClass: code,
        ClSex: sex.sex,
      }),
    ),
    Events: all.map(({ event }) => event),
    EventClass: all.flatMap(({ event, classes }) =>
      classes.map(({ category, ...group }) =>
        rowOf(EventClass, {
          EcCode: event.EvCode,
          EcTournament: tournamentId,
          EcDivision: category.division.code,
          EcClass: category.code,
          ...group,
        }),
      ),
    ),
  }
}

function archerRows(tournamentId: number, categories: readonly Category[], archers: number, arrows: number) {
  // Seeded with the tournament's id, so the same options give the same archers. Every draw moves
  // the sequence on: adding, removing or reordering one changes the names, birth years and arrows
  // that come after it.
  const random = createRandom(tournamentId)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  // Competition 1 numbers its archers from 10,001 and competition 2 from 20,001, so ids stay apart
  // up to 10,000 archers each.
  const firstId = tournamentId * 10_000
  const clubs = upTo(Math.ceil(archers / CLUB_SIZE)).map((number) => {
    // The town changes with every club, the first part of the name only after a full round of
    // towns, so all combinations come up before one repeats.
    const name = CLUBS[Math.floor(number / TOWNS.length) % CLUBS.length]! + TOWNS[number % TOWNS.length]
    return rowOf(Countries, {
      CoId: firstId + number,
      CoTournament: tournamentId,
      CoCode: String(1_300_000 + 37 * number),
      CoName: name,
      CoNameComplete: name,
    })
  })

  const people = upTo(archers).map((number) => {
    const index = number - 1
    // Dealt in turns: with two categories, archers 1, 3 and 5 are women and 2, 4 and 6 are men.
    // Without any category there is nothing to deal, so archers need at least one individual
    // event.
    const category = categories[index % categories.length]!
    const { division, age, sex } = category
    // Four by four, the archers of one age and division come from one club, so that clubs have teams.
    const pair = Math.floor((index % categories.length) / 2)
    // With 24 archers, two categories and three clubs, the first four archers get club 0, the next
    // four club 1, then club 2, then club 0 again. The factor 7 moves the next pair of categories
    // on to another club unless the number of clubs divides it.
    const club = clubs[(7 * pair + Math.floor(index / categories.length / 2)) % clubs.length]!
    // Places fill target by target: index 5 is 2B in session 1, and index 120 is 1A in session 2.
    const place = index % (TARGETS * LETTERS.length)
    const session = Math.floor(index / (TARGETS * LETTERS.length)) + 1
    const target = Math.floor(place / LETTERS.length) + 1
    const letter = LETTERS[place % LETTERS.length]!

    // Multiplies the division's spread by 0.7 up to nearly 1.5, so 1.5 becomes 1.05 to 2.25. It is
    // drawn once and holds for both distances of an archer.
    const spread = division.spread * (0.7 + 0.8 * random())
    const [first, second] = [shoot(random, spread, arrows), shoot(random, spread, arrows)]
    // Scores, hits and golds come from the arrow strings, so the columns agree. Nothing works them
    // out again later: a test that changes arrows has to change the distance and total columns
    // too.
    const [one, two] = [scoreArrowString(first), scoreArrowString(second)]
    // Birth years follow the age class in 2026, the year of DAY: Senior 1 gives ages 21 to 39, and
    // Senior 3 stops at 79 because at most 20 years are drawn. A birthday in March has passed by
    // the day of the competition.
    return {
      entry: rowOf(Entries, {
        EnId: firstId + number,
        EnTournament: tournamentId,
        EnCode: `${600_000 + firstId + number}${pick(['A', 'D', 'K', 'T'])}`,
        EnFirstName: pick(FAMILY_NAMES),
        EnName: pick(sex.givenNames),
        EnDivision: division.code,
        EnClass: category.code,
        EnAgeClass: category.code,
        EnSex: sex.sex,
        EnDob: `${2026 - age.from - Math.floor(random() * Math.min(20, age.to - age.from + 1))}-03-14`,
        EnIocCode: 'FRA',
        EnCountry: club.CoId,
        EnTargetFace: 1,
        EnTimestamp: `${DAY} 08:00:00`,
        EnMainInfoUpdate: `${DAY} 08:00:00`,
      }),
      qualification: rowOf(Qualifications, {
        QuId: firstId + number,
        QuSession: session,
        QuTarget: target,
        QuLetter: letter,
        QuTargetNo: placeNumber(session, target, letter),
        QuD1Arrowstring: first,
        QuD1Score: one.score,
        QuD1Hits: one.hits,
        QuD1Gold: one.gold,
        QuD1Xnine: one.xnine,
        QuD2Arrowstring: second,
        QuD2Score: two.score,
        QuD2Hits: two.hits,
        QuD2Gold: two.gold,
        QuD2Xnine: two.xnine,
        QuScore: one.score + two.score,
        QuHits: one.hits + two.hits,
        QuGold: one.gold + two.gold,
        QuXnine: one.xnine + two.xnine,
        QuArrow: one.arrowCount + two.arrowCount,
      }),
    }
  })
  return {
    Countries: clubs,
    Entries: people.map(({ entry }) => entry),
    Qualifications: people.map(({ qualification }) => qualification),
  }
}

/**
 * A competition after its qualification, before anything is ranked: whole rows by table, the same at every call.
 * Change what a test needs, then insert them.
 */
export function createCompetition({
  tournamentId = 1,
  archers = 24,
  individualEvents = 2,
  teamEvents = 1,
  arrows = ENDS * ARROWS,
}: CompetitionOptions = {}) {
  const categories = CATEGORIES.slice(0, individualEvents)
  // One session holds 120 archers, so 120 need one and 121 need two. The three parts have no table
  // in common; a shared key would let the later part replace the earlier.
  return {
    ...competitionRows(tournamentId, Math.ceil(archers / (TARGETS * LETTERS.length))),
    ...ruleRows(tournamentId, categories, teamEvents, Math.floor(archers / individualEvents)),
    ...archerRows(tournamentId, categories, archers, arrows),
  }
}
export type Competition = ReturnType<typeof createCompetition>

/**
 * Tables are inserted in the order of the keys, from Tournament to Qualifications, and either all
 * rows go in or none. Ids depend on the tournament's id, so a second competition in the same
 * database needs another one.
 */
export const insertCompetition = (db: Database, competition: Competition) =>
  db.transaction(Object.entries(competition).flatMap(([table, rows]) => insertRows(table, rows)))
