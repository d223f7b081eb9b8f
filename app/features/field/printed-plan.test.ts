/*
 * Follows a plan from the database to the texts of the drawn PDF. The request that printTargetPlan
 * hands to the export is caught and drawn here, once with the target pages and once without, and
 * the two results are compared.
 */
import { expect, test, vi } from 'vitest'
import { useDatabase } from '../../../tests/support/databases'
import { createDocumentContext, english } from '../../../tests/support/document-context'
import { textsOf } from '../../../tests/support/pdf-text'
import { createFieldPlanStore } from '../../core/engine/field/field-plan.store'
import { buildTargetPlanDocument, type TargetPlanRequest } from '../../core/pdf/documents/target-plan'
import { drawDocument } from '../../core/pdf/library/draw-document'
import type { FieldViewModel } from './field.vm'
import { printTargetPlan } from './printed-plan'
import { showField } from './shown'

// Fixes the languages, so that the result does not depend on the machine.
vi.stubGlobal('navigator', { languages: ['en-GB'] })

const db = useDatabase('sqlite')

test('prints each target with its archers, and the faces to order', async () => {
  const { tournament } = await createDocumentContext(db, { archers: 6 })
  // Gives one archer a very long name and a wheelchair, which must appear in full and as (W).
  await db.execute(
    "UPDATE Entries SET EnWChair = 1, EnFirstName = 'DE MONTMORENCY-LAVAL-ROCHEFOUCAULD' WHERE EnId = 10001",
  )
  const board = await createFieldPlanStore(db).board(1, {})
  const pagesOf = async (planPages: boolean) => {
    const plans: TargetPlanRequest[] = []
    // Collects the request instead of exporting it.
    const pdfExportService = { exportTargetPlan: async (plan: TargetPlanRequest) => plans.push(plan) }
    const vm = { i18n: english, state: { tournament, field: showField(board) }, pdfExportService }
    await printTargetPlan(vm as unknown as FieldViewModel, planPages)
    return textsOf(await drawDocument(buildTargetPlanDocument(plans[0]!, english)))
  }
  const plan = await pagesOf(true)
  expect(plan[0]!.join(' ')).toContain(
    'Target 1 · 70 m A B C D A DE MONTMORENCY-LAVAL-ROCHEFOUCAULD A. · CL S1F (W) B DE LA TOUR J. · CL S1H',
  )
  const withoutFoot = (texts: string[]) => texts.slice(0, -1)
  // Without target pages, what remains must equal the last page of the full plan, apart from the
  // last text on the page.
  expect((await pagesOf(false)).map(withoutFoot)).toEqual(plan.slice(-1).map(withoutFoot))
})
