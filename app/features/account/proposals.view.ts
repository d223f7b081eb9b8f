/*
 * Splits the scopes of a proposal by status and draws an alert from them. With at least one
 * proposed scope it lists these with their roles, names the patterns left over and offers the
 * convert button; with none it says that no role fits. It binds no click itself: the user dialog
 * listens for `data-role="convert"`.
 */
import type { RoleProposal } from '../../core/engine/access/rights.operations'
import type { I18n } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { roleName } from '../../core/ui/people/role-names'

/** The roles that come closest to rights written by hand, and the way to them. */
export function renderProposals({ scopes }: RoleProposal, { t }: I18n): Html {
  const proposed = scopes.filter(({ status }) => status === 'proposed')
  // Whatever is not 'proposed' counts as left, so no scope drops out silently. With two proposed
  // and one left, the reader sees two list items and one pattern named as ending.
  const left = scopes.filter(({ status }) => status !== 'proposed')
  return html`
    <section class="mw-alert mw-alert--info account-proposals">
      <p><strong>${t('account.byHand.title', 'These rights were written by hand, so that no organiser can give this person a role.')}</strong></p>
      ${
        proposed.length
          ? html`
            <ul>${proposed.map(({ pattern, tournamentId, proposedRoles }) => html`<li>${tournamentId ? pattern : t('profile.rights.allCompetitions', 'All competitions')}: ${proposedRoles.map((role) => roleName(role, t)).join(', ')}</li>`)}</ul>
            ${left.length > 0 && html`<p>${t('account.byHand.lost', { patterns: left.map(({ pattern }) => pattern).join(', ') }, 'No role fits {patterns}: those rights end.')}</p>`}
            <button class="mw-btn mw-btn--secondary" type="button" data-role="convert">${t('account.byHand.convert', 'Convert into these roles')}</button>`
          : html`<p>${t('account.byHand.none', 'No role grants as little. Remove the rules below and save: then any role can be given.')}</p>`
      }
    </section>`
}
