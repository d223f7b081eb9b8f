import { isRulePack, tablesOfPack, tournamentPatchOf } from '../../../../core/engine/rules/rule-pack'
import { buildRuleTemplateFromRawSet, type RuleTemplate } from '../../../../core/engine/rules/rule-template'
import { type CreationFields, tournamentRow } from '../../../../core/engine/tournaments/creation'
import { type Fields, isRecord } from '../../../../core/records'
import { sets } from '../../../../rules/catalogue'
import { rawSetOf } from '../../../../rules/raw-set'
import { textOf } from '../../lib/body'

const isTemplate = (value: unknown): value is RuleTemplate =>
  isRecord(value) && ('tables' in value || 'tournamentPatch' in value)

/** The template that a request brings along, or that of the rule set whose file it names. */
export function templateIn({ template, ruleTemplate, rulePack, ...body }: Fields): RuleTemplate | undefined {
  const sent = [template, ruleTemplate, rulePack].find(isTemplate)
  if (sent) return sent
  const name = textOf(body.template_code || body.templateCode).trim()
  const set = sets.find(({ file }) => file === name || file === `${name}.json`)
  return set && buildRuleTemplateFromRawSet(rawSetOf(set), { startDate: textOf(body.start_date ?? body.ToWhenFrom) })
}

/** The template that a new competition's rules come from; other programs may describe them as a pack instead. */
export function templateForCreation(fields: CreationFields): RuleTemplate | undefined {
  const { rulePack } = fields as Fields
  const template = templateIn(fields)
  if (template || !isRulePack(rulePack)) return template
  const patched = buildRuleTemplateFromRawSet({ Tournament: tournamentPatchOf(rulePack) }, { startDate: '' })
  return { ...patched, tables: tablesOfPack(rulePack, tournamentRow({ ...fields, ruleTemplate: patched }, 0)) }
}
