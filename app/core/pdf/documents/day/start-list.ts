/*
 * Lists the archers of each session in the order of their targets, with those who have no target
 * yet at the end. Targets and archers are first flattened into lines, and the columns then read
 * what each line holds: a target, an archer or both. The same lines decide which sessions are
 * printed and how many archers the summary counts, so a change to how they are built reaches both.
 */
import { sum } from '../../../collections'
import type { ParticipantRow } from '../../../engine/day/participants'
import { isOnCourse } from '../../../engine/field/courses'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { buildCountSummary, type Column, tableCell } from '../report-frame'
import { buildDayReport, buildPart, centred, nothingYet, sessionTitle, valueCell } from './day-report'

type Session = PrintedData['start-list']['sessions'][number]

/** A target stands beside the first of its archers; an empty one has none. */
interface Line {
  target?: number
  archer?: ParticipantRow
}

/**
 * An empty target gives a line of its own only with showEmpty. Target 4 with two archers gives {
 * target: 4, archer } and then { archer } without the number.
 */
function linesOf({ targets, unplaced }: Session, showEmpty: boolean): Line[] {
  const placed = targets.flatMap(({ number, archers }): Line[] => {
    const [first, ...others] = archers
    if (!first) return showEmpty ? [{ target: number }] : []
    return [{ target: number, archer: first }, ...others.map((archer) => ({ archer }))]
  })
  return [...placed, ...unplaced.map((archer) => ({ archer }))]
}

/**
 * Strips the leading digits: "12B" leaves "B", and a target without a letter leaves nothing.
 */
const letterOf = ({ target }: ParticipantRow) => target.replace(/^\d+/, '')

function columnsOf(hasPegs: boolean, t: Translate): Column<Line>[] {
  const labels = documentLabels(t)
  // Makes a cell from one field of the archer and copes with the lines of empty targets, which
  // have no archer to read.
  const muted = (read: (archer: ParticipantRow) => string) => (line: Line) =>
    valueCell(line.archer && read(line.archer), { muted: true })
  return [
    {
      header: labels.target,
      width: 38,
      // An archer without a target of his own gets a blank, muted cell. The test is on the archer,
      // because followers on a shared target also lack `target` on their line.
      cell: ({ target, archer }) =>
        archer && !archer.target
          ? valueCell('', { ...centred, muted: true })
          : tableCell(target, { ...centred, bold: true }),
    },
    {
      header: labels.archer,
      width: '*',
      // The letter comes before the name, held by two non-breaking spaces so that the two are not
      // parted at a line end; without a letter the name stands alone.
      cell: ({ archer }) =>
        archer
          ? tableCell([letterOf(archer), archer.name].filter(Boolean).join('\u00a0\u00a0'))
          : tableCell(t('prints.list.emptyTarget', 'empty'), { muted: true }),
    },
    { header: labels.club, width: 150, cell: muted(({ club }) => club) },
    {
      header: labels.category,
      width: 52,
      cell: (line) => valueCell(line.archer?.category, { muted: !line.archer }),
    },
    {
      header: hasPegs ? t('prints.col.peg', 'Peg') : t('prints.col.face', 'Target face'),
      width: 90,
      cell: muted(({ face }) => face),
    },
  ]
}

/** Every session, target by target. */
export function buildStartListDocument(
  { sessions, showEmpty, ...report }: PrintedData['start-list'],
  t: Translate,
): DocumentDescription {
  const columns = columnsOf(isOnCourse(report.tournament), t)
  // A session without lines is left out, heading and all. With showEmpty, one that has targets but
  // no archers still stays in.
  const printed = sessions
    .map((session) => ({ session, lines: linesOf(session, showEmpty) }))
    .filter(({ lines }) => lines.length)
  // The summary counts lines with an archer, so the unplaced are included and empty targets are
  // not.
  return buildDayReport(
    report,
    {
      title: printTitles(t)['start-list'],
      summary: [
        buildCountSummary(
          t('prints.col.archers', 'Archers'),
          sum(printed.map(({ lines }) => lines.filter(({ archer }) => archer).length)),
        ),
      ],
      content: printed.flatMap(({ session: { session, name, targets }, lines }) => {
        // Targets in use, which can be fewer than those printed when empty ones are shown.
        const taken = targets.filter(({ archers }) => archers.length).length
        // The group sizes mirror linesOf: a target with three archers counts 3, an empty one 1 or
        // 0 depending on showEmpty. Unplaced archers follow after the last group and belong to
        // none.
        return buildPart(
          {
            title: sessionTitle([{ order: session, name }], session, t),
            meta:
              taken === 1
                ? t('prints.list.oneTarget', '1 target')
                : t('prints.list.targetsCount', { n: taken }, '{n} {n|target|targets}'),
          },
          columns,
          lines,
          { groups: targets.map(({ archers }) => archers.length || Number(showEmpty)) },
        )
      }),
      empty: nothingYet(t),
    },
    t,
  )
}
