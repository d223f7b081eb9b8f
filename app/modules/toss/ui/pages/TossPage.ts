/*
 * Turns the state of the toss view model into the page and sends what the visitor does back to it.
 * buildHtml puts together the error, one of three cards (form, seal or result, by the current
 * toss) and two fold-outs for the proof and the history. The markup holds no handlers:
 * data-action, data-mode and the name of a field link it to the listeners that mountTossPage sets
 * on the root. Those names have to match the keys of its actions and the fields that updateForm
 * takes.
 */
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { confirmClearing, mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { on } from '../../../../core/ui/dom'
import { foldOut } from '../../../../core/ui/fold-out'
import { type Html, html } from '../../../../core/ui/html'
import { pageHeader } from '../../../../core/ui/page-header'
import { isRevealed, type TossViewModel } from '../../application/toss.vm'
import type { RevealedToss, Toss, TossProof } from '../../domain/toss'

/** A coin has the same sides in every proof, and other names in every language. */
function optionName(option: string | null, { mode }: Pick<Toss, 'mode'>, { t }: ModuleBridgeContext) {
  // Options of a draw are shown as they were typed; a null result, as in the proof of an
  // unrevealed toss, gives an empty text.
  if (mode !== 'coin') return option ?? ''
  return option === 'HEADS' ? t('toss.coin.heads', 'Heads') : t('toss.coin.tails', 'Tails')
}

function renderForm(vm: TossViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  const { mode, label, optionsText, isBusy } = vm.state
  const modes = [
    ['coin', t('toss.modes.coin', 'Coin')],
    ['draw', t('toss.modes.draw', 'Draw among several')],
  ]
  // The mode buttons carry type="button", since a button in a form submits it by default. The last
  // one has no type, so a click on it, like Enter in the label field, ends in the submit listener
  // of mountTossPage.
  return html`
    <form class="mw-card" data-role="form">
      <div class="mw-segments" role="group" aria-label="${t('toss.form.mode', 'What decides')}">
        ${modes.map(([id, name]) => html`<button type="button" data-mode="${id}" aria-pressed="${String(id === mode)}">${name}</button>`)}
      </div>
      <label class="mw-field">
        <span class="mw-field__label">${t('toss.form.label', 'What it is about')}</span>
        <input class="mw-input" name="label" value="${label}" maxlength="120" placeholder="${t('toss.form.labelPlaceholder', 'Who shoots first in the final?')}">
      </label>
      ${
        mode === 'draw' &&
        html`
          <label class="mw-field">
            <span class="mw-field__label">${t('toss.form.options', 'Drawn among')}</span>
            <textarea class="mw-input" name="optionsText" rows="5">${optionsText}</textarea>
            <span class="mw-field__hint">${t('toss.form.optionsHelp', 'One a line, or between commas.')}</span>
          </label>
          <p class="mw-row" aria-live="polite">${vm.getOptionsPreview().map((option) => html`<span class="mw-pill">${option}</span>`)}</p>`
      }
      <button class="mw-btn mw-btn--primary toss-go" ${isBusy && html`aria-busy="true"`}>${t('toss.actions.prepare', 'Prepare')}</button>
    </form>`
}

/**
 * A term with its value, which has to stand within a dl, as it does in renderProof.
 */
const hashLine = (label: string, value: string) => html`<dt>${label}</dt><dd class="toss-hash">${value}</dd>`

/** The result is fixed already: whoever notes the seal can check later that nobody has changed it. */
function renderPrepared(
  { commitment, label }: Toss,
  { isBusy }: TossViewModel['state'],
  { t }: ModuleBridgeContext,
): Html {
  // The seal is shown in groups of eight, so the 64 digits of a SHA-256 digest become eight
  // groups. A value shorter than eight characters has no match, and join would then be called on
  // null.
  return html`
    <section class="mw-card toss-result">
      ${label && html`<p class="toss-result__label">${label}</p>`}
      <p class="toss-result__sealed">${t('toss.result.pending', 'The result is sealed.')}</p>
      <p class="toss-hash" aria-label="${t('toss.result.commitment', 'Seal')}">${commitment.match(/.{8}/g)!.join(' ')}</p>
      <p class="mw-muted">${t('toss.result.explanation', 'The other side can photograph this seal now, and check later that it belongs to the result.')}</p>
      <button class="mw-btn mw-btn--primary toss-go" type="button" data-action="reveal" ${isBusy && html`aria-busy="true"`}>${t('toss.actions.reveal', 'Reveal')}</button>
      <div class="mw-row toss-result__more">
        <button class="mw-btn mw-btn--ghost" type="button" data-action="copy">${t('toss.actions.copySeal', 'Copy the seal')}</button>
        <button class="mw-btn mw-btn--ghost" type="button" data-action="export">${t('toss.actions.exportSeal', 'Save the seal')}</button>
        <button class="mw-btn mw-btn--ghost" type="button" data-action="reset">${t('toss.actions.reset', 'Start over')}</button>
      </div>
    </section>`
}

const renderRevealed = (toss: RevealedToss, app: ModuleBridgeContext): Html => html`
  <section class="mw-card toss-result" role="status">
    ${toss.label && html`<p class="toss-result__label">${toss.label}</p>`}
    <p class="toss-result__winner">${optionName(toss.result, toss, app)}</p>
    <button class="mw-btn mw-btn--primary toss-go" type="button" data-action="reset">${app.t('toss.actions.again', 'New toss')}</button>
  </section>`

function renderProof({ state }: TossViewModel, { t }: ModuleBridgeContext): Html {
  // While a toss is prepared but not revealed, the field below stays empty whatever proofText
  // holds: a proof of it contains the seed, and with that the result can be worked out. The
  // details and the buttons for the proof wait for the reveal too.
  const { current, proofText } = state
  return html`
    ${
      isRevealed(current) &&
      html`
        <dl class="toss-details">
          ${hashLine(t('toss.result.commitment', 'Seal'), current.commitment)}
          ${hashLine(t('toss.result.seed', 'Random value'), current.seed)}
          ${hashLine(t('toss.result.drawHash', 'Digest that drew'), current.drawHash)}
        </dl>
        <div class="mw-row">
          <button class="mw-btn mw-btn--secondary" type="button" data-action="copy">${t('toss.actions.copyProof', 'Copy the proof')}</button>
          <button class="mw-btn mw-btn--secondary" type="button" data-action="export">${t('toss.actions.exportProof', 'Save the proof')}</button>
        </div>`
    }
    <label class="mw-field">
      <span class="mw-field__label">${t('toss.proof.check', 'Check a proof')}</span>
      <textarea class="mw-input toss-hash" name="proofText" rows="6" spellcheck="false" placeholder="${t('toss.proof.placeholder', 'Paste the proof that you were given')}">${isRevealed(current) || !current ? proofText : ''}</textarea>
      <span class="mw-field__hint">${t('toss.proof.subtitle', 'Its “commitment” is the seal that was shown before the result.')}</span>
    </label>
    <button class="mw-btn mw-btn--secondary" type="button" data-action="verify" ${!proofText && html`disabled`}>${t('toss.actions.verifyProof', 'Check')}</button>`
}

function renderHistory(history: readonly TossProof[], app: ModuleBridgeContext): Html {
  const { t, runtime } = app
  if (!history.length) return html`<p class="mw-muted">${t('toss.history.empty', 'No toss yet.')}</p>`
  const time = new Intl.DateTimeFormat(runtime.language, { dateStyle: 'medium', timeStyle: 'short' })
  // A proof without revealedAt is dated by createdAt. The filter leaves out an empty label, so the
  // line shows just the time with no dot before it. The date has to be one that Date.parse reads,
  // as format throws a RangeError on NaN.
  return html`
    <p class="mw-muted">${t('toss.history.subtitle', 'They stay in this browser.')}</p>
    <ul class="mw-list toss-history">
      ${history.map(
        (proof) => html`
          <li class="mw-list__item">
            <span class="mw-list__text">
              <span class="mw-list__title">${optionName(proof.result, proof, app)}</span>
              <span class="mw-list__note">${[proof.label, time.format(Date.parse(proof.revealedAt ?? proof.createdAt))].filter(Boolean).join(' · ')}</span>
            </span>
          </li>`,
      )}
    </ul>
    <div class="mw-row">
      <button class="mw-btn mw-btn--secondary" type="button" data-action="export-history">${t('toss.actions.exportHistory', 'Save the list')}</button>
      <button class="mw-btn mw-btn--ghost" type="button" data-action="clear-history">${t('toss.actions.clearHistory', 'Clear the list')}</button>
    </div>`
}

function renderToss(vm: TossViewModel, app: ModuleBridgeContext): Html {
  // The current toss alone decides the card: none gives the form, a prepared one the seal, a
  // revealed one the result.
  const { current } = vm.state
  if (!current) return renderForm(vm, app)
  return isRevealed(current) ? renderRevealed(current, app) : renderPrepared(current, vm.state, app)
}

export function buildHtml(vm: TossViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  const { error, history } = vm.state
  // The fold-outs stand outside the form of renderForm, so their fields and buttons do not submit
  // it. An empty history gives an empty note instead of 0.
  return html`
    <div class="mw-page toss">
      ${pageHeader({
        title: t('toss.title', 'Draw and toss'),
        lead: t('toss.description', 'Settles a question by chance, in a way that everybody can check.'),
      })}
      ${error && html`<p class="mw-alert mw-alert--danger" role="alert">${error}</p>`}
      ${renderToss(vm, app)}
      <div>
        ${foldOut({ id: 'toss-proof', title: t('toss.proof.title', 'Proof') }, renderProof(vm, app))}
        ${foldOut({ id: 'toss-history', title: t('toss.history.title', 'Earlier tosses'), note: String(history.length || '') }, renderHistory(history, app))}
      </div>
    </div>`
}

export const mountTossPage = (place: PagePlace<TossViewModel>) =>
  mountPage(place, 'toss', buildHtml, (vm, options) => {
    const { root, app } = place
    const { t } = app
    // Keyed by data-action. Methods such as vm.reveal are handed over bare and called as members
    // of this object, so they must not rely on "this" being the view model. The entries copy and
    // export serve both the seal of a prepared toss and the proof of a revealed one, as both
    // places use these names.
    const actions: Record<string, () => unknown> = {
      reveal: vm.reveal,
      reset: vm.reset,
      copy: vm.copyProof,
      export: vm.exportCurrentJson,
      verify: () => vm.verifyProofText(),
      'export-history': vm.exportHistoryJson,
      async 'clear-history'() {
        const isConfirmed = await confirmClearing(
          app,
          t('toss.actions.clearHistory', 'Clear the list'),
          t('toss.history.clearQuestion', 'The earlier tosses and their proofs are lost for good.'),
        )
        // Nothing is cleared until the question has been answered with a yes.
        if (isConfirmed) vm.clearHistory()
      },
    }
    // A data-action without an entry above would make this call throw. The void drops the promise
    // that an action may return.
    on<HTMLElement>(root, 'click', '[data-action]', ({ dataset }) => void actions[dataset.action!]!(), options)
    on<HTMLElement>(
      root,
      'click',
      '[data-mode]',
      ({ dataset }) => vm.updateForm({ mode: dataset.mode as 'coin' | 'draw' }),
      options,
    )
    // The name of a field is the key that is updated, so typing in the list of options hands
    // updateForm a new optionsText. This covers label and also proofText, which lies outside the
    // form.
    on(root, 'input', '[name]', ({ name, value }) => vm.updateForm({ [name]: value }), options)
    on(
      root,
      'submit',
      'form',
      (_form, event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault()
        vm.prepare()
      },
      options,
    )
  })
