/*
 * Turns the field as shown into a request for the PDF export. Each target becomes a drawing with
 * one row per letter, and the faces to order are added up by orderOf. On a course, targets carry
 * pegs instead of places on a butt, and the order is left out.
 */
import { dayOf } from '../../core/days'
import { categoryCode, initialOf, storedName } from '../../core/engine/names'
import { writeDay } from '../../core/i18n/typed'
import type { PlannedSession, PlannedTarget } from '../../core/pdf/documents/target-plan'
import { buttPlaces } from '../../core/ui/target-face/butt'
import type { FieldViewModel } from './field.vm'
import { sessionLabel, sessionName } from './field-texts'
import { orderOf, type ShownField, type ShownTarget } from './shown'

/** "DUPONT M. · CL S1F" */
const archerLine = (archer: ShownTarget['archers'][number]) =>
  [storedName(archer.EnFirstName, initialOf(archer.EnName)), categoryCode(archer)].join(' · ')

/**
 * Several distances share one text, so 50 and 30 become "50/30 m"; none gives an empty text.
 */
function plannedTarget({ number, archers, plan }: ShownTarget, { letters, faceOf, board }: ShownField): PlannedTarget {
  // Archers whose face has no label add nothing, and equal labels count once.
  const pegs = new Set(archers.flatMap((archer) => faceOf(archer)?.label ?? []))
  return {
    number,
    distance: plan.distances.length ? `${plan.distances.join('/')} m` : '',
    ...(board.isOnCourse
      ? { pegs: [...pegs] }
      : { places: buttPlaces({ archers, letters, reserved: plan.reserved, faceOf }) }),
    rows: letters.map((letter) => {
      // Rows follow the letters, not the archers, so free places are printed too, marked if
      // reserved.
      const archer = archers.find(({ QuLetter }) => QuLetter === letter)
      if (!archer) return { letter, reserved: plan.reserved.has(letter) }
      return { letter, text: archerLine(archer), wheelchair: archer.EnWChair === 1 }
    }),
  }
}

/** The session's butts with the faces to pin up, or the order of the faces alone. */
export function printTargetPlan(vm: FieldViewModel, planPages: boolean) {
  const { i18n, pdfExportService } = vm
  const { field, tournament } = vm.state
  const { session, board, targets, letters } = field
  const { rows, total } = orderOf(field)
  const size = i18n.t(
    'field.plan.pdf.targets',
    { count: session.targets, per: session.perTarget },
    '{count} {count|target|targets} · {per} {per|archer|archers} per target',
  )
  // A date that dayOf cannot read drops out. The set below keeps a tournament of one day from
  // printing its date twice.
  const days = [tournament.ToWhenFrom, tournament.ToWhenTo].flatMap((stored) => dayOf(stored) ?? [])
  // Without plan pages the target list is empty, and the order of faces is what remains.
  const planned: PlannedSession = {
    title: sessionLabel(session.order, i18n),
    subtitle: [sessionName(session, i18n), size].filter(Boolean).join(' · '),
    letters,
    targets: planPages ? targets.map((target) => plannedTarget(target, field)) : [],
    order: board.isOnCourse ? undefined : { rows, total, margin: board.faces.margin },
  }
  return pdfExportService.exportTargetPlan({
    sessionId: session.order,
    tournament: {
      name: tournament.ToName,
      dates: [...new Set(days)].map((day) => writeDay(day, i18n.getLocale())).join(' – '),
    },
    sessions: [planned],
  })
}
