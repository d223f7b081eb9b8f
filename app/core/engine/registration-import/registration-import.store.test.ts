/*
 * Runs the import and export of registrations against real databases and compares the stored rows.
 * Most cases turn CSV lines into a file, preview or commit it, then read the tables back, once for
 * each dialect. A fresh competition is inserted before each test, so every test counts from the
 * same start. The last part runs on one dialect and measures whether long lists leave the event
 * loop free for other work.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { Flags } from '../../db/schema/competition'
import { TargetFaces } from '../../db/schema/targets'
import { insertRow, insertRows, updateRows } from '../../db/statements'
import { parseRegistrationsImportFile } from './read-import-file'
import { createRegistrationImportStore } from './registration-import.store'

/**
 * Encodes the lines as UTF-8 with the line ends that spreadsheet programs write.
 */
const csv = (...lines: string[]) => ({
  name: 'archers.csv',
  type: 'text/csv',
  bytes: new TextEncoder().encode(lines.join('\r\n')),
})

/**
 * One archer stands in two sessions, so lines that go by licence must reach both registrations.
 * Session 2 exists only through its own line, further down than the row that needs it. Both TEAM3
 * lines give the same code with different names and must end as two clubs.
 */
const EVERY_KIND = csv(
  'Licence;Session;Division;Class;Target;;;;;;Name;Name;Sex;Club;Club;Born',
  '0123456A;1;CL;S1H;9A;1;1;1;1;1;MARTEL;Luc;M;ABC;Arc du Lac;1990-05-14',
  '0123456A;2;CL;S1H;5B;1;1;1;1;1;MARTEL;Luc;H;ABC;Arc du Lac;1990-05-14',
  '0234567B;1;CL;S1F;9B;1;1;1;1;1;RIVOIRE;Claire;F;ABC;;1992-11-02',
  '##SESSION##;2;Soir;20',
  '##TEAM2##;0123456A;FRA;France',
  '##TEAM3##;0123456A;##LONGPREFIX##;Invités',
  '##TEAM3##;0234567B;##LONGPREFIX##;Autres invités',
  '##TARGET##;0123456A;CL;S1H;1;2',
  '##EMAIL##;0123456A;luc@example.org',
  '##ADDRESS##;0123456A;2 rue de l’Été;45000;Orléans;;FRA',
  '##CAPTION##;0234567B;un, deux, trois, quatre',
  '##SUBCLASS##;0234567B;2',
  '##WHEELCHAIR##;0234567B;1',
)

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const { previewImportRegistrations, exportRegistrations, ...store } = createRegistrationImportStore(db)
  // A commit takes lists and no file, so the file is read first and its lists are spread into the
  // request. Without a file the request passes as it is.
  const commitImportRegistrations = async ({ file, ...request }: Parameters<typeof previewImportRegistrations>[0]) =>
    store.commitImportRegistrations({ ...request, ...(file && (await parseRegistrationsImportFile(file))) })
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 24, arrows: 6 }))
    // The target line in EVERY_KIND asks for face 2, which has to exist before it can be assigned.
    const face = rowOf(TargetFaces, { TfId: 2, TfTournament: 1, TfName: 'Trispot', TfClasses: 'CL%', TfDefault: '' })
    await db.transaction(insertRows('TargetFaces', [face]))
  })

  // The inner join leaves out an archer without a row in Qualifications, while the left joins keep
  // those without a second or third club. Sorting by EnId makes the order of the results
  // dependable.
  const registrations = (where = '1 = 1') =>
    db.query<Record<string, unknown>>(
      `SELECT Entries.*, Qualifications.*, club2.CoCode AS team2, club3.CoCode AS team3 FROM Entries
         JOIN Qualifications ON QuId = EnId LEFT JOIN Countries club2 ON club2.CoId = EnCountry2
         LEFT JOIN Countries club3 ON club3.CoId = EnCountry3 WHERE ${where} ORDER BY EnId`,
    )
  // Takes a picture of all tables that an import may change here. Columns with the time of a
  // change are left out, since a write may renew them although nothing else differs.
  const everything = async () => ({
    registrations: (await registrations()).map((row) =>
      Object.fromEntries(Object.entries(row).filter(([column]) => !/Time_?stamp|MainInfoUpdate/i.test(column))),
    ),
    extras: await db.query('SELECT * FROM ExtraData ORDER BY EdId, EdType'),
    sessions: await db.query('SELECT * FROM Session ORDER BY SesOrder'),
    clubs: await db.query('SELECT * FROM Countries ORDER BY CoId'),
  })

  test('registers archers with all that the file says of them, and takes its own export back without a change', async () => {
    const { summary } = await commitImportRegistrations({ tournamentId: 1, file: EVERY_KIND })
    // Three team lines and three new registrations count separately. One registration is
    // normalized: the second shoot of 0123456A in the same category loses flags that the first one
    // keeps.
    expect(summary).toMatchObject({
      created: 3,
      sessionsCreated: 1,
      teamsAssigned: 3,
      targetsAssigned: 1,
      normalized: 1,
    })
    const imported = await registrations("EnCode IN ('0123456A', '0234567B')")
    // A place is stored as the session, four digits and the letter, so 9A in session 1 becomes
    // 10009A and 5B in session 2 becomes 20005B. EnFirstName holds the family name. Both club
    // codes are cut to LONGPR and numbered, which keeps the two clubs apart.
    expect(imported).toMatchObject([
      {
        QuTargetNo: '10009A',
        EnTargetFace: 1,
        team2: 'FRA',
        team3: 'LONGPR-001',
        EnTeamFEvent: 1,
        EnDob: '1990-05-14',
      },
      {
        QuTargetNo: '20005B',
        EnSex: 0,
        EnTargetFace: 2,
        team2: 'FRA',
        team3: 'LONGPR-001',
        EnTeamFEvent: 0,
        EnIndClEvent: 1,
      },
      { QuTargetNo: '10009B', EnSex: 1, EnSubClass: '2', EnWChair: 1, team3: 'LONGPR-002', EnFirstName: 'Rivoire' },
    ])
    const extras = await db.query<{ EdExtra: string }>("SELECT * FROM ExtraData WHERE EdType = 'E' ORDER BY EdId")
    // The file gives the address once, yet each of the archer's two registrations gets it.
    expect(extras).toMatchObject([{ EdEmail: 'luc@example.org' }, { EdEmail: 'luc@example.org' }])
    // The lengths count bytes, not letters: 2 rue de l’Été has 14 characters, but ’ takes three
    // bytes and É and é two each, which makes 18.
    expect(extras[0]!.EdExtra).toContain('s:7:"Address";s:18:"2 rue de l’Été";s:3:"ZIP";s:5:"45000"')

    // Strangers register online, and a spreadsheet program runs what looks like a formula.
    await db.transaction([
      updateRows('Entries', { EnName: '=1+1', EnCode: '=2+2' }, { EnCode: '0234567B' }),
      updateRows('Session', { SesName: '-Matin' }, { SesOrder: 1 }),
    ])
    // Whoever was in a session that is deleted waits for another one.
    await db.execute('DELETE FROM Qualifications WHERE QuId = (SELECT MIN(EnId) FROM Entries)')
    // Taken after the odd names and the lost session are in place, so that the round trip has to
    // preserve them too.
    const before = await everything()
    // Normalizing is off, because it could move flags between the shoots of an archer and so
    // change what the export has just said.
    const update = { tournamentId: 1, existingMode: 'upsert', autoNormalizeParticipationFlags: false }
    const exported = await exportRegistrations(1)
    // An apostrophe goes before cells that begin with an equals sign, so a spreadsheet shows them
    // as text. The import has to take it off again, or the licence =2+2 would match nobody.
    expect(new TextDecoder().decode(exported.bytes)).toMatch(/^'=2\+2;.*;'=1\+1;/m)
    // The 24 archers of the competition and the 3 imported ones make 27. One of them has lost the
    // row in Qualifications, which leaves 26 to update and 1 to skip.
    expect((await commitImportRegistrations({ ...update, file: exported })).summary).toMatchObject({
      updated: 26,
      skipped: 1,
    })
    expect(await everything()).toEqual(before)
  })

  test('takes the template as it stands, and says the same in its export', async () => {
    // The present session and club serve as patterns, so the copies differ in their keys and code
    // alone and all required columns are filled.
    const [session] = await db.query<object>('SELECT * FROM Session')
    const [club] = await db.query<object>('SELECT * FROM Countries')
    await db.transaction([
      insertRow('Session', { ...session, SesOrder: 2 }),
      insertRow('Countries', { ...club, CoId: 9, CoCode: 'ABC' }),
    ])
    const file = await store.buildImportTemplate()
    const { rows, simpleDirectives } = await previewImportRegistrations({ tournamentId: 1, file })
    const refused = [...rows, ...simpleDirectives].filter(({ status }) => status === 'error')
    // Compares the raw lines rather than a count, so a failure shows which line of the template
    // was refused.
    expect(refused.map(({ raw }) => raw)).toEqual([])

    await commitImportRegistrations({ tournamentId: 1, autoNormalizeParticipationFlags: false, file })
    // Lower case evens out names that are stored in another spelling than the file has, as RIVOIRE
    // becomes Rivoire.
    const linesOf = ({ bytes }: { bytes: Uint8Array }) =>
      new TextDecoder()
        .decode(bytes)
        .toLowerCase()
        .trim()
        .split('\r\n')
        .map((line) => line.split(';'))
    const exported = linesOf(await exportRegistrations(1))
    // An empty cell in the template asks for nothing. A filled one must stand at the same place in
    // a single line of the export.
    const isSaid = (cells: string[]) =>
      exported.some((others) => cells.every((cell, place) => !cell || cell === others[place]))
    const unsaid = linesOf(file).filter((cells) => !isSaid(cells))
    // These stand in the columns of their archer or are left out.
    const others = ['##team3##', '##target##', '##address##', '##dob##', '##subclass##', '##noc##']
    // The order follows the template. A new kind of line there that the export does not repeat
    // makes this fail until it is listed.
    expect(unsaid.map(([marker]) => marker)).toEqual(others)
  })

  test('keeps one club of a code that has lost its zeros, and finds others by their names', async () => {
    // Fills sixteen cells, with club holding two of them, code and name, so that born lands in the
    // birth date. The name serves as licence and family name at once.
    const guest = (name: string, club: string, born = '') => `${name};1;CL;S1H;;1;1;1;1;1;${name};Guy;M;${club};${born}`
    const file = csv(
      guest('G1', '773064;Arc Club du Lac'),
      guest('G2', '0773064;ARC CLUB DU LAC'),
      guest('G3', ';Arc club du lac', '31/02/1990'),
      guest('G4', '773064;Les Archers du Pont'),
      guest('G5', ';Nobody knows it', '28/02/1990'),
    )
    // Puts the club into the database under the short code first, so the longer code in the next
    // file has to change a club that exists.
    await commitImportRegistrations({ tournamentId: 1, file: csv(guest('G0', '773064;Arc Club du Lac')) })
    // A badge is tied to its club by the code, so it must follow when the code gains its zero.
    await db.transaction([
      insertRow('Flags', rowOf(Flags, { FlTournament: 1, FlCode: '773064', FlJPG: new TextEncoder().encode('/9j/') })),
    ])
    const { rows } = await previewImportRegistrations({ tournamentId: 1, file })
    const warnings = rows.map(({ messages }) =>
      messages.filter(({ level }) => level === 'warning').map(({ code }) => code),
    )
    // The first warning of each row is set aside to leave those on dates and clubs. The reader
    // turns 31/02/1990 into 1990-02-31, as it looks at the month alone, and the check then finds
    // that there is no such day.
    expect(warnings.map(([, ...others]) => others)).toEqual([
      [],
      [],
      ['invalid_birth_date'],
      [],
      ['club_unknown_without_code'],
    ])
    await commitImportRegistrations({ tournamentId: 1, file })
    // The underscore stands for one character, which finds G1 to G5 once G0 is excluded.
    const stored = await db.query(
      `SELECT EnCode, EnDob, CoCode FROM Entries LEFT JOIN Countries ON CoId = EnCountry WHERE EnCode LIKE 'G_' AND EnCode <> 'G0' ORDER BY EnCode`,
    )
    // G1 to G3 share one club under the longer code, G3 by its name alone and regardless of case.
    // G4 has the short code with another name and so gets a club of its own. An unknown name
    // without a code gives no club, and an impossible day is stored as 0000-00-00.
    expect(stored).toMatchObject([
      { CoCode: '0773064' },
      { CoCode: '0773064' },
      { CoCode: '0773064', EnDob: '0000-00-00' },
      { CoCode: '773064' },
      { CoCode: null, EnDob: '1990-02-28' },
    ])
    // The club's badge has gone along.
    expect(await db.query('SELECT FlCode FROM Flags WHERE FlTournament = 1')).toEqual([{ FlCode: '0773064' }])
  })

  test('changes only what a row gives, and leaves who is registered alone unless asked', async () => {
    const [archer] = await registrations("EnClass = 'S1H'")
    const { EnId, EnCode } = archer!
    // None of these values is given by the row below, so an update must leave each of them as it
    // is.
    const shootsHigher = { EnAgeClass: 'U21H', EnSubClass: '3', EnTargetFace: 2, EnTeamFEvent: 0 }
    await db.transaction([updateRows('Entries', shootsHigher, { EnId: EnId as number })])
    // The sixth cell is the one flag that is given, a 0. The target is empty, and the names X and
    // Y must not replace those of a known archer.
    const file = csv(`${EnCode};1;CL;S1H;;0;;;;;X;Y`)
    // No mode is given, so insertOnly applies and the registration is skipped.
    expect((await commitImportRegistrations({ tournamentId: 1, file })).summary).toMatchObject({ skipped: 1 })

    const update = { tournamentId: 1, existingMode: 'upsert', autoNormalizeParticipationFlags: false, file }
    await commitImportRegistrations(update)
    const { EnFirstName, QuTargetNo } = archer!
    const [changed] = await registrations(`EnId = ${EnId}`)
    // Just EnIndClEvent has followed the file; name, place and the four values set above are still
    // there.
    expect(changed).toMatchObject({ ...shootsHigher, EnFirstName, QuTargetNo, EnIndClEvent: 0 })
  })

  test('takes one licence for one person, and tells who comes a second time or would be changed', async () => {
    const [jeanne, ...others] = await registrations()
    const session = { ...(await db.query<object>('SELECT * FROM Session'))[0]!, SesOrder: 2, SesName: 'Soir' }
    await db.transaction([insertRow('Session', session)])
    // Previews the rows and joins each message with its parameters into one string, so a wrong
    // name or number in a message fails as well. Messages of level info are left out.
    const said = async (existingMode: string, ...rows: string[]) => {
      const preview = await previewImportRegistrations({ tournamentId: 1, existingMode, file: csv(...rows) })
      return preview.rows.map(({ messages }) =>
        messages
          .filter(({ level }) => level !== 'info')
          .map(({ code, params }) => [code, ...Object.values(params ?? {})].join(' ')),
      )
    }
    const row = ({ EnCode, EnClass }: Record<string, unknown>, session: number, place = '', name = '') =>
      `${EnCode};${session};CL;${EnClass};${place};1;1;1;1;1;${name}`
    const guest = (session: number, name: string) => `G1;${session};CL;S1F;;1;1;1;1;1;${name};F`
    const other = 'Elsewhere;Else'
    const name = `${String(jeanne!.EnFirstName).toUpperCase()} ${jeanne!.EnName}`

    // The three guests share licence G1. Petit J. passes as the same person as PETIT Jeanne, so
    // both are warned about Grand Paul and not about each other. The registered archer in her own
    // session draws no message.
    expect(
      await said('upsert', guest(1, 'PETIT;Jeanne'), guest(2, 'Grand;Paul'), guest(1, 'Petit;J.'), row(jeanne!, 1)),
    ).toEqual([
      ['license_not_found_using_file_identity', 'license_of_several 2 GRAND Paul'],
      ['license_not_found_using_file_identity', 'license_of_several 1 PETIT Jeanne'],
      ['license_not_found_using_file_identity', 'license_of_several 2 GRAND Paul'],
      [],
    ])
    // The first row gives a registered licence to another name in session 2, and the second asks
    // for a new place. The last two name one archer in both sessions, and neither draws a message.
    const changed = [row(jeanne!, 2, '', other), row(others[0]!, 1, '9A'), row(others[1]!, 1), row(others[1]!, 2)]
    expect(await said('insertOnly', ...changed)).toEqual([
      [`license_of_another ${name}`, 'already_in_session 1'],
      ['existing_registration_skipped'],
      [],
      [],
    ])

    // A woman among the men gets a rank there that is nobody's.
    expect(await said('insertOnly', guest(1, 'PETIT;Jeanne').replace('S1F', 'S1H'))).toEqual([
      ['license_not_found_using_file_identity', 'class_not_for_archer'],
    ])

    // Although the file says Else Elsewhere, the new registration takes name, sex and club from
    // the one that the licence already has.
    await commitImportRegistrations({ tournamentId: 1, file: csv(changed[0]!) })
    const { EnCode, EnName, EnSex, EnCountry } = jeanne!
    expect(await registrations(`EnCode = '${EnCode}' AND QuSession = 2`)).toMatchObject([{ EnName, EnSex, EnCountry }])
  })

  test('writes nothing of a file with an error, and tells what is wrong', async () => {
    const before = await everything()
    // Session 2 comes from the request itself with 20 targets, so 21A lies one beyond its end. The
    // second row has several faults at once, and all of them must be told, not just the first.
    const request = {
      tournamentId: 1,
      rows: [
        { licenseNumber: '0123456A', sessionOrder: '2', divisionCode: 'CL', classCode: 'S1H', targetLabel: '21A' },
        {
          licenseNumber: 'G1',
          sessionOrder: '1',
          divisionCode: 'XX',
          classCode: 'S1H',
          targetLabel: '1A',
          indQual: 'yes',
        },
      ],
      sessionDirectives: [{ sessionOrder: '2', name: 'Soir', targetsCount: '20' }],
      simpleDirectives: [{ kind: 'noc', licenseNumber: 'G2', value: 'ZZZ' }],
    }
    // A preview reports errors within its answer, while the commit of the same request is rejected
    // as a whole.
    const preview = await previewImportRegistrations(request)
    const codes = (item?: { messages: readonly { code: string; level: string }[] }) =>
      item?.messages.filter(({ level }) => level !== 'info').map(({ code }) => code)
    expect(preview.rows.map(codes)).toEqual([
      ['license_not_found', 'target_out_of_range'],
      ['license_not_found', 'division_not_found', 'invalid_boolean_flag', 'target_already_occupied'],
    ])
    expect(preview.simpleDirectives.map(codes)).toEqual([
      ['simple_directive_archer_not_found', 'simple_directive_noc_not_found'],
    ])
    // Nobody has judged whether the sender may read that competition.
    await expect(previewImportRegistrations({ payload: request })).rejects.toThrow('missingTournament')
    await expect(commitImportRegistrations(request)).rejects.toThrow('registrations.import.errors.blockingErrors')
    // The session directive alone would have been valid, so this also shows that no part of a
    // refused file is written.
    expect(await everything()).toEqual(before)
  })

  test('lets archers change places, and the last row of one archer decide', async () => {
    const [one, other] = await registrations()
    const row = ({ EnCode, EnClass }: Record<string, unknown>, place: string) => `${EnCode};1;CL;${EnClass};${place}`
    const guest = (division: string, place: string) => `G1;1;${division};S1H;${place};1;1;1;1;1;Guest;Guy;M`
    // Each of the two archers asks for the place that the other one holds, so places cannot be
    // judged or written one row at a time. The guest appears twice in session 1, with different
    // divisions and places.
    const { summary } = await commitImportRegistrations({
      tournamentId: 1,
      existingMode: 'upsert',
      file: csv(row(one!, '1B'), row(other!, '1A'), guest('CL', '20A'), guest('CO', '20B')),
    })
    // Four rows give one new registration and two updates: both rows of the guest become one,
    // which counts neither as an update nor as a change of category.
    expect(summary).toMatchObject({ created: 1, updated: 2, changedCategories: 0, changedPlaces: 2 })
    const places = await registrations(`EnId IN (${one!.EnId}, ${other!.EnId}) OR EnCode = 'G1'`)
    // The guest ends at 20B in CO, as the later row says.
    expect(places.map(({ QuTargetNo, EnDivision }) => [QuTargetNo, EnDivision])).toEqual([
      ['10001B', 'CL'],
      ['10001A', 'CL'],
      ['10020B', 'CO'],
    ])
  })
})

describe('a long list', () => {
  // It answers at once, so that every turn is one that the work has left to others.
  const db = useDatabase('sqlite')
  // The commit is used directly here, as its test sends rows and needs no file read first.
  const { previewImportRegistrations, commitImportRegistrations } = createRegistrationImportStore(db)
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 1, arrows: 0 })))

  // Counts how often the event loop comes round while the work runs. Each turn asks for the next
  // one, so work that never yields leaves the count near zero. The last request is cancelled, or
  // the counting would go on after the test.
  async function turnsDuring(work: () => Promise<unknown>) {
    let turns = 0
    let next: NodeJS.Immediate
    const count = () => {
      turns++
      next = setImmediate(count)
    }
    next = setImmediate(count)
    await work()
    clearImmediate(next!)
    return turns
  }
  const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

  test('is checked while a server answers others', async () => {
    const file = csv(...upTo(2000).map((index) => `X${index};9;ZZ`))
    // More than 20 turns for 2000 rows means fewer than 100 rows between two turns on average.
    expect(await turnsDuring(() => previewImportRegistrations({ tournamentId: 1, file }))).toBeGreaterThan(20)
  })

  test('is written while a server answers others', async () => {
    // The same valid archer under 2000 licences, so that all rows are written and none is held up
    // by an error. The session is a number here rather than text.
    const archer = { sessionOrder: 1, divisionCode: 'CL', classCode: 'S1H', familyName: 'MARTEL', givenName: 'Luc' }
    const rows = upTo(2000).map((index) => ({ ...archer, licenseNumber: `X${index}` }))
    // Writing has to yield more often than checking: over 40 turns leave fewer than 50 rows to
    // each on average.
    expect(await turnsDuring(() => commitImportRegistrations({ tournamentId: 1, rows }))).toBeGreaterThan(40)
  })
})
