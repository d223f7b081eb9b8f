import { html } from './html'

/** How far somebody has come in a few steps that follow each other. */
export const renderSteps = (label: string, names: readonly string[], current: number) => html`
  <ol class="mw-steps" aria-label="${label}">
    ${names.map((name, step) => html`<li ${step === current && html`aria-current="step"`} ${step < current && html`data-done`}><span>${name}</span></li>`)}
  </ol>`
