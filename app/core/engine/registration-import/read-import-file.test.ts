/*
 * Checks how a list of archers is read, from raw bytes or text to the fields of its rows and
 * lines, with no database. Text cases pass through parseRegistrationsCsv or, where the encoding
 * matters, through parseRegistrationsImportFile, which chooses between text and workbook by name,
 * size and content. Workbooks are built in memory by one helper that zips small XML parts. The
 * expected values pin down separators, headers, numbering, dates and the refusals, and two cases
 * guard against reading time that explodes with odd input.
 */
import { strToU8, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { parseRegistrationsCsv, parseRegistrationsImportFile } from './read-import-file'
import { SIMPLE_FACTS } from './simple-facts'
import { SIMPLE_KINDS } from './simple-kinds'

describe('a text', () => {
  // In the first case semicolon and comma both cut the line into three parts, and the tie goes to
  // the semicolon because it stands first among the separators. The empty first cell of the third
  // case must survive, so a line may not be trimmed before it is cut. A quote in the middle of a
  // cell, as in 5" face, is an ordinary character.
  test.each([
    ['123;1,5;"x, y"', ['123', '1,5', 'x, y']],
    ['123\t1\tCL', ['123', '1', 'CL']],
    ['\t1\tCL', ['', '1', 'CL']],
    ['123;"say ""hi""" there; "a;b"', ['123', 'say "hi" there', 'a;b']],
    ['123;5" face;CL', ['123', '5" face', 'CL']],
  ])('is read by cells: %j', async (line, cells) => {
    // The lone 1 above the line keeps it from being taken for a header: a first row with a licence
    // and a session such as 1,5, which is no whole number, would be dropped.
    const { licenseNumber, sessionOrder, divisionCode } = (await parseRegistrationsCsv(`1\n${line}`)).rows[1]!
    expect([licenseNumber, sessionOrder, divisionCode]).toEqual(cells)
  })

  test('holds archers below a header, and lines of other kinds anywhere', async () => {
    // The column titles come second here but first among the archers, since marked lines are set
    // apart before a header is looked for. In the caption line commas would win by count, four
    // parts against three, so the semicolon right behind the marker has to decide.
    const parsed = await parseRegistrationsCsv(
      [
        '\uFEFF ##session## ;2;Après-midi;20',
        'Licence;Session;Division',
        '0123456A;1;CL;S1H;12a;1;0',
        '##CAPTION##;0123456A;"one, two, three, four"',
        '##ID-OC##,0123456A',
        '##TEAM3##;0123456A;FRA;France',
        '##UNKNOWN##;1',
        '0234567B;1;CL;S1F;;;;;;;;;;;;14/03/1990',
      ].join('\r'),
    )
    // An unknown marker stays among the archers, where it takes a number like any other row
    // instead of vanishing. Numbers start after the header, and the sixteenth cell is the birth
    // date, turned from 14/03/1990 into 1990-03-14.
    expect(parsed.rows).toMatchObject([
      { rowIndex: 1, licenseNumber: '0123456A', targetLabel: '12a', indQual: '1', teamQual: '0', indFinEvent: '' },
      { rowIndex: 2, licenseNumber: '##UNKNOWN##' },
      { rowIndex: 3, birthDate: '1990-03-14' },
    ])
    expect(parsed.sessionDirectives).toEqual([
      { directiveIndex: 1, sessionOrder: '2', name: 'Après-midi', targetsCount: '20' },
    ])
    // The slot is no cell of the line: the marker TEAM3 puts a 3 in front of its cells.
    expect(parsed.teamDirectives).toMatchObject([{ slot: '3', teamCode: 'FRA', teamName: 'France' }])
    // Simple kinds share one list and one numbering, and a cell that is missing reads as empty
    // text.
    expect(parsed.simpleDirectives).toMatchObject([
      { directiveIndex: 1, kind: 'CAPTION', value: 'one, two, three, four' },
      { directiveIndex: 2, kind: 'ID-OC', value: '' },
    ])
  })
})

test('a list that a spreadsheet program has saved keeps its accents, without the example of the template', async () => {
  const rows = [
    '012345A;1;CL;S1H;;;;;;;MARTEL;Luc',
    '1;1;CL;S1F;;;;;;;LEC\x8cUR;Ad\xe8le;F;773064;Arc de l\x92\xc9t\xe9',
  ]
  // Writes one byte a letter. In Windows-1252 the bytes 8C and 92 are Œ and ’, while Latin-1 has
  // control characters there, so a plain Latin-1 reading would fail. The example row goes before
  // rows are numbered, which gives the second line index 1.
  const file = { name: 'list.csv', type: '', bytes: Buffer.from(rows.join('\n'), 'latin1') }
  expect((await parseRegistrationsImportFile(file)).rows).toMatchObject([
    { rowIndex: 1, familyName: 'LECŒUR', givenName: 'Adèle', clubName: 'Arc de l’Été' },
  ])
})

// The first bytes hold zeros between the letters, yet the search for a zero character runs on the
// decoded text, so the list is not mistaken for a workbook. In the second case sep=; goes with its
// carriage return, and the line feed left over makes an empty line that is dropped.
test.each([
  ['a text in two bytes a letter', Buffer.from('\ufeff1\t1\tÉ', 'utf16le')],
  ['a list below the name of its separator', strToU8('\ufeffsep=;\r\n1;1;É')],
])('%s is read', async (_, bytes) => {
  const { rows } = await parseRegistrationsImportFile({ name: 'list.txt', type: '', bytes })
  expect(rows).toMatchObject([{ licenseNumber: '1', sessionOrder: '1', divisionCode: 'É' }])
})

// A pattern that tried the blanks again from each position would need time that grows with their
// square. Without a closing ## the text is no marker, so it counts as a licence.
test('a line is read at once, though a million blanks stand before what looks like a marker', async () => {
  const { rows } = await parseRegistrationsCsv(`${' '.repeat(1_000_000)}##X`)
  expect(rows).toMatchObject([{ licenseNumber: '##X' }])
})

describe('a workbook', () => {
  // Takes the rows of each sheet as XML by sheet name, and the shared strings. The parts vary on
  // purpose: prefixed tags, both kinds of quotes, an absolute path for the first sheet and
  // relative ones after it. All sheets have the same sheetId, so r:id alone leads to the right
  // part.
  const workbook = (sheets: Record<string, string>, strings = '') => {
    const names = Object.keys(sheets)
    const parts = {
      'xl/workbook.xml': `<x:workbook xmlns:x="a" xmlns:r="b"><x:sheets>${names.map((name, place) => `<x:sheet name="${name}" sheetId="9" r:id="rId${place}"/>`)}</x:sheets></x:workbook>`,
      'xl/_rels/workbook.xml.rels': names
        .map((_, place) => `<Relationship Target="${place ? '' : '/xl/'}worksheets/${place}.xml" Id='rId${place}'/>`)
        .join(''),
      'xl/sharedStrings.xml': `<sst>${strings}</sst>`,
      ...Object.fromEntries(
        Object.values(sheets).map((rows, place) => [`xl/worksheets/${place}.xml`, `<sheetData>${rows}</sheetData>`]),
      ),
    }
    const bytes = zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)])))
    return { name: 'List.XLSX', type: '', bytes }
  }

  // Liste is no known name for archers, so it is taken as the first sheet that no other kind
  // claims. Day 32946 is 7377 days after 25569, which is 1 January 1970, and so gives 1990-03-14.
  test('holds each kind of line in a sheet of its own, and days as numbers', async () => {
    const parsed = await parseRegistrationsImportFile(
      workbook(
        {
          Départs:
            '<row><c r="A1" t="inlineStr"><is><t>No</t></is></c></row><row><c r="A2"><v>3</v></c><c r="C2"><v>20</v></c></row>',
          'Date de naissance': '<row><c r="A1" t="s"><v>0</v></c><c r="B1" s="4"><v>32946</v></c></row>',
          Liste: `<row r="1" spans="1:4"><c r="A1" t="s"><v>0</v></c><c r="B1"><v>1</v></c><c r="K1" t="s"><v>1</v></c><c r="P1"><v>32946</v></c></row><row/>`,
        },
        '<si><t>0123456A</t></si><si><r><t>L&#x27;H</t></r><r><t xml:space="preserve">ôte &amp; fils</t></r><rPh><t>no</t></rPh></si>',
      ),
    )
    // The row with No is dropped because its first cell is not a number. The next row has no B2,
    // so the name is empty and C2 still lands in the third field.
    expect(parsed.sessionDirectives).toMatchObject([{ sessionOrder: '3', name: '', targetsCount: '20' }])
    expect(parsed.simpleDirectives).toMatchObject([{ kind: 'DOB', licenseNumber: '0123456A', value: '1990-03-14' }])
    // Text runs are joined and entities decoded, while the phonetic part with its no is left out.
    // The empty row makes no archer.
    expect(parsed.rows).toMatchObject([
      { licenseNumber: '0123456A', sessionOrder: '1', familyName: "L'Hôte & fils", birthDate: '1990-03-14' },
    ])
  })

  test('holds the lines of one kind alone under each name of a sheet', async () => {
    for (const kind of SIMPLE_KINDS) {
      for (const name of SIMPLE_FACTS[kind].sheets) {
        // All lists together must hold exactly one line, so a sheet name that two kinds shared
        // would fail here by giving two.
        const parsed = await parseRegistrationsImportFile(workbook({ [name]: '<row><c><v>12</v></c></row>' }))
        expect(Object.values(parsed).flat(), name).toMatchObject([{ kind, licenseNumber: '12' }])
      }
    }
  })

  test('is read at once, though none of its texts ends', async () => {
    // Looking for the end of each text up to the end of the part would take half a million long
    // searches.
    const list = workbook({ List: '<row><c><v>12</v></c></row>' }, '<si>'.repeat(500_000))
    expect((await parseRegistrationsImportFile(list)).rows).toMatchObject([{ licenseNumber: '12' }])
  })

  test('is known whatever its name is', async () => {
    // The name sends it to the text branch, where a zero character in the decoded bytes hands it
    // on to the workbook reader.
    const list = { ...workbook({ List: '<row><c><v>12</v></c></row>' }), name: 'list.csv' }
    expect((await parseRegistrationsImportFile(list)).rows).toMatchObject([{ licenseNumber: '12' }])
  })

  // The first reaches the workbook reader through its zero bytes, the second through its name, and
  // the third is a sound archive with nothing to read. All end in the same message.
  test.each([
    ['an older one', { name: 'a.xls', type: '', bytes: new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, 0, 0, 59, 10]) }],
    ['no archive', { name: 'a.xlsx', type: '', bytes: strToU8('Licence;Session') }],
    ['no sheet', workbook({})],
  ])('is refused when it is %s', async (_, file) => {
    await expect(parseRegistrationsImportFile(file)).rejects.toThrow('registrations.import.errors.invalidXlsx')
  })

  // The text is 40,002 bytes, far below the 5,000,000 at which size alone refuses it, so the count
  // of lines decides. The rows of the workbook all claim number 1 and must still be counted one by
  // one.
  test.each([
    ['text', { name: 'a.csv', type: '', bytes: strToU8('1\n'.repeat(20_001)) }],
    ['workbook', workbook({ List: '<row r="1"><c><v>1</v></c></row>'.repeat(20_001) })],
  ])('or a %s with more lines than any competition has archers is refused', async (_, file) => {
    await expect(parseRegistrationsImportFile(file)).rejects.toThrow('registrations.import.errors.tooLong')
  })
})
