/*
 * Draws the rule sets of one federation, grouped by competition type, from the view model's state.
 * The selection and the buttons carry `data-role` and `data-set`, through which the page finds out
 * what was chosen. Index and groups may arrive at different times, so each part copes with its
 * data not being there yet.
 */
import { type Html, html } from '../../../core/ui/html'
import type { IanseoSetsViewModel } from '../application/ianseo-sets.vm'
import { type CatalogSetEntry, type CatalogTypeGroup, cleanIanseoLabel, localized } from '../domain/set-catalog'

/** The federations' sets by type. */
export function renderFederations({ i18n, state }: IanseoSetsViewModel): Html {
  const { t } = i18n
  // Until the index is loaded these defaults stand in, which leaves out both the selection and the
  // line about the source.
  const { federations = [], ianseoBuild = '' } = state.index ?? {}

  // The id goes into `data-set`, by which the page finds the entry again. A set that fails in
  // Ianseo can still be opened, since its details give the reason.
  const renderSet = ({ id, label, error, summary }: CatalogSetEntry) => html`
    <li>
      <button class="mw-list__item" type="button" data-set="${id}">
        <span class="mw-list__text">
          <span class="mw-list__title">${label}</span>
          ${summary && html`<span class="mw-list__note">${t('ianseoSets.set.summary', { ...summary }, 'Divisions: {divisions} · classes: {classes} · events: {events}')}</span>`}
        </span>
        ${error && html`<span class="mw-pill mw-pill--warning">${t('ianseoSets.set.broken', 'Fails in Ianseo')}</span>`}
      </button>
    </li>`

  // The type number makes the heading's id unique, so a type may appear in one group only.
  const renderType = ({ toType, label, sets }: CatalogTypeGroup) => html`
    <section class="mw-card mw-card--flush" aria-labelledby="ianseo-type-${toType}">
      <header class="mw-card__header"><h2 class="mw-card__title" id="ianseo-type-${toType}">${label}</h2></header>
      <ul class="mw-list">${sets.map(renderSet)}</ul>
    </section>`

  // The code 'default' is shown as WA, but the option's value stays 'default', as that is what is
  // handed to the view model.
  const choice = html`
    <label class="mw-field ianseo-federation">
      <span class="mw-field__label">${t('ianseoSets.federation.label', 'Federation')}</span>
      <select class="mw-input" data-role="federation">
        ${federations.map(
          ({ code, label, sets }) => html`
            <option value="${code}" ${code === state.federation && html`selected`}>
              ${code === 'default' ? 'WA' : code} – ${cleanIanseoLabel(localized(label, i18n.getLocale()), code)} · ${t('ianseoSets.federation.count', { count: sets }, '{count} {count|set|sets}')}
            </option>`,
        )}
      </select>
    </label>`

  // A selection with a single entry would offer no choice, so it takes two federations to show it.
  // The waiting line appears when there are neither groups nor an error. An error does not hide
  // groups that are already loaded.
  return html`
    ${federations.length > 1 && choice}
    ${ianseoBuild && html`<p class="mw-muted">${t('ianseoSets.source', { build: ianseoBuild }, 'Collected from Ianseo {build}.')}</p>`}
    ${state.error && html`<p class="mw-alert mw-alert--danger" role="alert">${state.error}</p>`}
    ${
      state.groups
        ? html`<div class="ianseo-types">${state.groups.map(renderType)}</div>`
        : !state.error && html`<p class="mw-waiting" role="status">${t('ianseoSets.loading', 'Loading…')}</p>`
    }`
}
