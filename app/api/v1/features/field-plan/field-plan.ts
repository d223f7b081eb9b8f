import { createFieldPlanStore } from '../../../../core/engine/field/field-plan.store'
import type { Answering } from '../../lib/domains'
import { withinAnswer } from '../registrations/registrations'

/** Companion apps look for a failure within the answer, as they do with other placements. */
export const answerFieldPlan: Answering<'fieldPlan'> = ({ db }) => {
  const store = createFieldPlanStore(db)
  return {
    ...store,
    assign: async (...args) => ({ result: await withinAnswer(store.assign(...args).then(({ result }) => result)) }),
  }
}
