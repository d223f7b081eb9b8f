/*
 * Draws the editor of access rules: a fold-out with a profile picker, one section per rule and a
 * button to add another. It keeps no state and binds no events. The user dialog holds the rules,
 * passes them in on each draw and finds the controls again by their data attributes, so these
 * attributes and the order of the rules are a contract between the two.
 */
import type { ScopedRule } from '../../core/engine/access/access-rules'
import type { I18n } from '../../core/i18n/i18n'
import type { AclCatalogue } from '../../core/repositories/auth.contract'
import { foldOut } from '../../core/ui/fold-out'
import { textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { levelOn } from './acl-rules'

/** One set of Ianseo's rules, for the competitions whose codes fit its pattern. */
function renderRule(
  form: Form,
  rule: ScopedRule,
  place: number,
  { levels, features }: AclCatalogue,
  { t }: I18n,
): Html {
  // Named by position rather than by pattern, so two rules with the same pattern still get
  // separate fields.
  const name = `pattern-${place}`
  // A feature without subfeatures still needs a row to set its level, so it gets a single part
  // with an empty id. One feature with three subfeatures and one with none thus give four rows.
  const parts = features.flatMap(({ id: feature, label, subfeatures }) =>
    (subfeatures.length ? subfeatures : [{ id: '', label: 'Global' }]).map((part) => ({ feature, label, part })),
  )
  const remove = t('account.rules.removePattern', 'Remove')
  // The pattern is not among the values of the dialog's form, so `textField` gets a copy of the
  // form that holds just this one. The `data-rule` on the section is what the dialog reads to
  // learn which rule a control inside belongs to.
  return html`
    <section class="account-rule" data-rule="${place}" data-key="rule-${place}">
      <div class="account-rule__head">
        ${textField(
          { ...form, values: { [name]: rule.pattern } },
          name,
          t('account.rules.pattern', 'Tournament code pattern'),
          {
            required: true,
            hint: t('account.rules.patternHint', 'Use *, %, or an exact tournament code like CHER26.'),
            attributes: html`data-role="pattern" autocapitalize="characters" spellcheck="false"`,
          },
        )}
        <button class="mw-btn mw-btn--ghost" type="button" data-role="remove-rule" aria-label="${`${remove}: ${rule.pattern}`}">${remove}</button>
      </div>
      <table class="mw-table mw-table--across">
        <thead><tr>
          <th scope="col">${t('account.rules.feature', 'Feature')}</th>
          <th scope="col">${t('account.rules.subfeature', 'Subfeature')}</th>
          <th scope="col">${t('account.rules.level', 'Level')}</th>
        </tr></thead>
        <tbody>
          ${parts.map(
            ({ feature, label, part }) => html`
              <tr data-key="${`${feature}|${part.id}`}">
                <td>${label}</td>
                <td>${part.label}</td>
                <td><select class="mw-input" data-feature="${feature}" data-sub-feature="${part.id}" aria-label="${`${label} — ${part.label}`}">
                  ${levels.map(({ value, label }) => html`<option value="${value}" ${levelOn(rule, { feature, subFeature: part.id }) === value && html`selected`}>${label}</option>`)}
                </select></td>
              </tr>`,
          )}
        </tbody>
      </table>
    </section>`
}

/** Rights written by hand, as Ianseo's own pages know them. */
export function renderRules(
  form: Form,
  rules: readonly ScopedRule[],
  catalogue: AclCatalogue,
  i18n: I18n,
  isOpen: boolean,
): Html {
  const { t } = i18n
  // The `place` given to each rule is its index in `rules`. The dialog changes and removes rules
  // by that same index, so sorting or filtering here alone would make it change the wrong rule.
  return foldOut(
    { id: 'account-rules', title: t('account.rules.title', 'ACL rules'), isOpen },
    html`
      <div class="mw-stack">
        <label class="mw-field"><span class="mw-field__label">${t('account.profile.applyLabel', 'Apply profile')}</span>
          <select class="mw-input" data-role="profile">
            <option value="">${t('account.profile.placeholder', 'Apply profile...')}</option>
            ${catalogue.suggestedProfiles.map(({ id, label }) => html`<option value="${id}">${label}</option>`)}
          </select></label>
        ${rules.map((rule, place) => renderRule(form, rule, place, catalogue, i18n))}
        ${!rules.length && html`<p class="mw-muted">${t('account.rules.empty', 'No ACL rule yet.')}</p>`}
        <div><button class="mw-btn mw-btn--secondary" type="button" data-role="add-rule">${t('account.rules.addPattern', 'Add tournament pattern')}</button></div>
      </div>`,
  )
}
