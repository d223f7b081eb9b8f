/*
 * Opens a drawer that edits login, password, flags and rights of one account, and stores them. The
 * form holds the plain values, while the rules live beside it in `rules` and are redrawn on each
 * change. Rights are shown in one of three ways: as owner, as rules written by hand with a
 * proposal to convert them, or as roles. Saving stores the account first and then its roles
 * everywhere, and keeps what was stored last, so that a repeated save compares with that.
 */
import { type AccessLevel, grantsAny, type ScopedRule } from '../../core/engine/access/access-rules'
import { ASSIGNABLE_ROLES } from '../../core/engine/access/roles'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { areAlike } from '../../core/records'
import type { AccountState, ManagedAccount } from '../../core/repositories/auth.contract'
import { on } from '../../core/ui/dom'
import { checkField, choicesField, textField } from '../../core/ui/form/fields'
import { type Form, fieldErrors } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { roleName } from '../../core/ui/people/role-names'
import type { AccountViewModel } from './account.vm'
import { NEW_RULE, rulesOfProfile, withLevel } from './acl-rules'
import { renderProposals } from './proposals.view'
import { renderRules } from './rules.view'

/**
 * Used as the default argument and recognised by identity: `account === NOBODY` is what makes the
 * dialog create. A copy with the same fields would be treated as an existing account.
 */
const NOBODY: ManagedAccount = {
  user: '',
  name: '',
  enabled: true,
  authAdmin: false,
  rules: [],
  managed: false,
  roles: [],
}

/**
 * What the form itself holds. `roles` are only those for every competition, and the rules are not
 * here but in a variable of `openUser`.
 */
interface Values {
  user: string
  name: string
  password: string
  enabled: boolean
  authAdmin: boolean
  roles: string[]
  chief: boolean
}

/**
 * Picks the fields that are sent as `was` when an existing account is saved. Login, roles and
 * `managed` stay out of that comparison.
 */
const stateOf = ({ name, enabled, authAdmin, rules }: AccountState) => ({ name, enabled, authAdmin, rules })

/** Creates an account or changes one; completes once that is stored, or was given up. */
export async function openUser(vm: AccountViewModel, account = NOBODY) {
  const { i18n, authService, toastService, service, catalogue } = vm
  const { t } = i18n
  /** Once it is stored, what is sent again changes it. */
  let isNew = account === NOBODY
  // The account as last stored. It moves on after each successful save; otherwise a second attempt
  // in the same dialog would be compared with a state that its own first attempt had replaced.
  let stored = stateOf(account)
  // The list that the dialog opens with, kept aside so that `isChanged` can compare by reference.
  // A new account begins with one fresh rule to fill in.
  const shownRules: readonly ScopedRule[] = isNew ? [NEW_RULE] : account.rules
  let rules = shownRules
  // An entry without a `tournamentId` holds the roles for every competition. The others are shown
  // for reading only and are not changed here.
  const everywhere = account.roles.find(({ tournamentId }) => !tournamentId)
  const was = { roles: everywhere?.roles ?? [], chief: everywhere?.chief ?? false }
  // True for an account that is neither managed nor owner and whose rules grant something. For
  // such an account the role choices are not drawn, `saveRoles` sends nothing and `save` keeps the
  // rules, so conversion is the only way here from rules to roles.
  const isByHand = !account.managed && !account.authAdmin && grantsAny(account.rules)
  // A function and not a value, because the convert button asks again and compares the answer with
  // the proposal first shown.
  const propose = async () => (await service.proposeRoles()).items.find(({ user }) => user === account.user)
  const proposal = isByHand ? await propose() : undefined

  // Shows the rules only while no role is chosen and the account is not managed. Ticking the first
  // role therefore hides them on the next draw, in line with `save`, which then sends an empty
  // list of rules. The chief box likewise needs 'referee' among the chosen roles.
  function rolesSection(form: Form<Values>): Html {
    const { roles } = form.values
    const onOne = account.roles.filter(({ tournamentId }) => tournamentId)
    return html`
      ${choicesField(form, 'roles', t('account.roles.everywhere', 'Roles on every competition'), {
        choices: ASSIGNABLE_ROLES.map((role) => ({ value: role, label: roleName(role, t) })),
      })}
      ${roles.includes('referee') && checkField(form, 'chief', t('team.invite.chief', 'Chief referee (signs the report)'))}
      ${
        onOne.length > 0 &&
        html`
          <div class="mw-field mw-field--wide">
            <p class="mw-field__label">${t('account.roles.onOne', 'Roles on one competition')}</p>
            ${onOne.map((held) => html`<p>${held.name || held.code}: ${held.roles.map((role) => roleName(role, t, held.chief)).join(', ')}</p>`)}
            <p class="mw-field__hint">${t('account.roles.onOneHint', 'Each is changed under Team & devices of its competition.')}</p>
          </div>`
      }
      ${!account.managed && !roles.length && renderRules(form, rules, catalogue, i18n, false)}`
  }

  // The owner flag is read from the form, not from the account, so ticking it replaces the roles
  // or rules at once.
  function rightsSection(form: Form<Values>): Html {
    if (form.values.authAdmin) {
      return html`<p class="mw-muted">${t('profile.rights.owner', 'Owner: every screen and every competition, users and rights included.')}</p>`
    }
    if (!isByHand) return rolesSection(form)
    return html`${proposal && renderProposals(proposal, i18n)}${renderRules(form, rules, catalogue, i18n, true)}`
  }

  const changedMeanwhile = () =>
    new Error(t('account.feedback.changed', 'Somebody else has changed this account in the meantime. Open it again.'))

  /** Says what became of a save that was refused, and what to do about it. */
  function explained(error: unknown): unknown {
    // A login already in use is tied to its field. Errors that are neither this nor a concurrent
    // change are passed on untouched.
    if (isCoded(error, 'LOGIN_TAKEN')) return fieldErrors({ user: failureText(error, i18n) })
    return isCoded(error, 'CHANGED_MEANWHILE') ? changedMeanwhile() : error
  }

  /** Which roles somebody has counts at once, for the rules that follow from them too. */
  async function saveRoles({ user, name, roles, chief, authAdmin }: Values) {
    // Unticking 'referee' hides the chief box but leaves its value in the form. Without this check
    // a hidden `true` would still be sent.
    const next = { roles, chief: chief && roles.includes('referee') }
    // The order of ticking must not count as a change, so sorted copies are compared: roles a, b
    // against b, a are the same. The spread matters because `sort` would reorder the originals.
    const isSame = next.chief === was.chief && [...next.roles].sort().join() === [...was.roles].sort().join()
    if (authAdmin || isByHand || isSame) return
    await service.giveRolesEverywhere(user, { ...next, name, was })
  }

  // `...was` comes after `...account` on purpose: it replaces the account's list of held roles
  // with the plain role ids that the form expects. The array is copied once more so that the form
  // and `was` never share it.
  const isSaved = await openFormDialog<Values, boolean>({
    i18n,
    title: isNew ? t('account.editor.new', 'New user') : t('account.editor.edit', 'Edit user'),
    values: { ...account, password: '', ...was, roles: [...was.roles] },
    lengths: { user: 16, name: 100 },
    isDrawer: true,
    // The rules are outside the form, which cannot notice their changes. `change` puts a new array
    // in place each time, so a change that is undone by hand still counts as one.
    isChanged: () => rules !== shownRules,
    fields: (form) => html`
      <div class="mw-stack">
        ${textField(form, 'user', t('account.fields.login', 'Login'), {
          required: true,
          disabled: !isNew,
          attributes: html`autocapitalize="none" spellcheck="false" autocomplete="off"`,
        })}
        ${textField(form, 'name', t('account.fields.name', 'Display name'))}
        ${textField(
          form,
          'password',
          isNew
            ? t('account.fields.password', 'Password')
            : t('account.fields.passwordKeep', 'Password (leave empty to keep)'),
          { type: 'password', required: isNew, attributes: html`autocomplete="new-password"` },
        )}
        ${checkField(form, 'enabled', t('account.fields.enabled', 'Enabled'))}
        ${checkField(form, 'authAdmin', t('account.fields.root', 'Root / user admin'))}
        ${rightsSection(form)}
      </div>`,

    listen(dialog, draw, drop) {
      const change = (next: readonly ScopedRule[]) => {
        rules = next
        draw()
      }
      // Relies on the control lying inside a section with `data-rule`; the `!` would fail for one
      // outside of it.
      const placeOf = (element: Element) => Number(element.closest<HTMLElement>('[data-rule]')!.dataset.rule)
      const changeAt = (place: number, next: (rule: ScopedRule) => ScopedRule) =>
        change(rules.map((rule, at) => (at === place ? next(rule) : rule)))

      on<HTMLSelectElement>(dialog, 'change', '[data-feature]', (select) => {
        // Data attributes and select values are strings, while rules hold numbers for feature and
        // level, hence the conversions.
        const { feature, subFeature = '' } = select.dataset
        const part = { feature: Number(feature), subFeature }
        changeAt(placeOf(select), (rule) => withLevel(rule, part, Number(select.value) as AccessLevel))
      })
      // Trimmed before it is kept, so ' CHER26 ' becomes 'CHER26'.
      on(dialog, 'change', '[data-role=pattern]', (field) =>
        changeAt(placeOf(field), (rule) => ({ ...rule, pattern: field.value.trim() })),
      )
      on(dialog, 'click', '[data-role=add-rule]', () => change([...rules, NEW_RULE]))
      on(dialog, 'click', '[data-role=remove-rule]', (button) => {
        const place = placeOf(button)
        change(rules.filter((_rule, at) => at !== place))
      })
      // A value that matches no suggested profile leaves the rules as they are.
      on<HTMLSelectElement>(dialog, 'change', '[data-role=profile]', ({ value }) => {
        const profile = catalogue.suggestedProfiles.find(({ id }) => id === value)
        if (profile) change(rulesOfProfile(profile, rules))
      })
      on(dialog, 'click', '[data-role=convert]', async () => {
        // The roles stand for rights that a colleague may have taken away since.
        if (!areAlike(await propose(), proposal)) throw changedMeanwhile()
        // The button is drawn only where there is a proposal, which is why `!` holds. Scopes that
        // no role fits are not sent.
        const scopes = proposal!.scopes.filter(({ status }) => status === 'proposed')
        const { user, name } = account
        await service.convertRights({
          items: scopes.map(({ tournamentId, proposedRoles: roles }) => ({ user, name, tournamentId, roles })),
        })
        toastService.success(t('account.roles.converted', 'Converted: this person now has roles.'))
        drop()
      })
    },

    async save(values) {
      const { user, name, password, enabled, authAdmin } = values
      const getsRoles = values.roles.length > 0 && !isByHand
      // Rules that follow from roles change with these alone.
      const seen = account.managed || getsRoles ? { ...stored, rules: undefined } : stored
      try {
        // Three fields depend on the case: an empty name falls back to the login, an empty
        // password is left out so that the old one stays, and `was` goes along only for an account
        // that already exists.
        const saved = await authService.saveUser({
          isNew,
          user,
          name: name || user,
          enabled,
          authAdmin,
          ...(password && { password }),
          ...(!isNew && { was: seen }),
          rules: getsRoles ? [] : rules,
        })
        // These two must be updated before the roles are sent. If `saveRoles` then fails, the
        // dialog stays with an account that exists, and the next save has to change it instead of
        // creating it again.
        isNew = false
        stored = stateOf(saved)
        // Uses the login that the save returned, if there is one, rather than the one typed.
        await saveRoles({ ...values, user: saved.user ?? user })
      } catch (error) {
        throw explained(error)
      }
      return true
    },
    remove: isNew
      ? undefined
      : {
          title: account.name || account.user,
          message: t(
            'account.actions.deleteConfirm',
            'Delete this account with all its rights and paired devices? Nobody can sign in with it any more.',
          ),
          async run() {
            await authService.deleteUser(account.user)
            toastService.success(t('account.feedback.userDeleted', 'User deleted.'))
          },
        },
  })
  if (isSaved) toastService.success(t('account.feedback.userSaved', 'User saved.'))
}
