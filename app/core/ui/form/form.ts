import { codedError, isCoded } from '../../errors'
import { failureText } from '../../i18n/failures'
import { drawAfterPress, on } from '../dom'
import { type Html, html } from '../html'
import { type FormTexts, problemOf, problemsOf } from './check-fields'
import { type Field, valuesIn } from './read-fields'

type Errors<Values> = Partial<Record<keyof Values & string, string>>

/**
 * A form as its screen keeps it. `textField`, `dayField` and the others of this folder draw it field by field:
 *
 *     const form = createForm({ id: 'archer', i18n, values: { name: '', born: '' } })
 *     html`
 *       <form class="mw-form" data-form="archer" novalidate>
 *         ${textField(form, 'name', t('archer.name', 'Name'), { required: true })}
 *         ${dayField(form, 'born', t('archer.born', 'Date of birth'))}
 *         ${submitProblem(form)}
 *         ${submitButton(form, t('common.save', 'Save'))}
 *       </form>`
 *     bindForm(container, form, { draw, save: (archer) => service.addArcher(archer) })
 */
export interface Form<Values extends object = object> {
  /** Tells its fields from those of other forms on the page. */
  id: string
  i18n: FormTexts
  values: Values
  /** How many characters texts may have. */
  lengths: Partial<Record<string, number>>
  errors: Errors<Values>
  /** Why it could not be saved. */
  problem: string
  isSaving: boolean
}

export const createForm = <Values extends object>({
  id,
  i18n,
  values,
  lengths = {},
}: Pick<Form<Values>, 'id' | 'i18n' | 'values'> & Partial<Pick<Form, 'lengths'>>): Form<Values> => ({
  id,
  i18n,
  values,
  lengths,
  errors: {},
  problem: '',
  isSaving: false,
})

/** Thrown by `save`, it puts its texts below the fields that they are about. */
export const fieldErrors = (errors: Record<string, string>) =>
  codedError('INVALID_FIELDS', Object.values(errors).join(' '), { errors })

export interface FormHandlers<Values> {
  /** Draws the form anew. */
  draw: () => void
  save: (values: Values) => unknown
  /** What fields say only together: a session that ends before it begins. */
  check?: (values: Values) => Errors<Values>
  /** After each change, with the values already taken up; what it writes into them shows. */
  change?: (name: keyof Values & string, values: Values) => void
}

export const submitButton = ({ isSaving }: Form, label: string): Html =>
  html`<button class="mw-btn mw-btn--primary" data-lock-write ${isSaving && html`aria-busy="true"`}>${label}</button>`

/** Why the form could not be saved. */
export const submitProblem = ({ problem }: Form): Html =>
  html`<p class="mw-field__error mw-form__problem" role="alert">${problem}</p>`

/** The way to go on: the first field with a problem, else where the user was when he sent the form. */
function focusProblem(element: HTMLFormElement, sender?: HTMLElement) {
  const field = element.querySelector<HTMLElement>('[aria-invalid=true]')
  for (let section = field?.closest('details'); section; section = section.parentElement?.closest('details')) {
    section.open = true
  }
  const next = field ?? sender
  if (next?.isConnected) next.focus()
}

/** Takes up what is typed, says below each field what is wrong with it, and saves when all is right. */
export function bindForm<Values extends object>(
  root: HTMLElement,
  form: Form<Values>,
  { draw, save, check, change }: FormHandlers<Values>,
) {
  const selector = `form[data-form="${form.id}"]`
  const takeUp = (element: HTMLFormElement) => {
    form.values = { ...form.values, ...valuesIn(element, form.i18n.getLocale()) }
  }

  on<Field>(root, 'change', `${selector} [name]`, (field) => {
    const name = field.name as keyof Values & string
    takeUp(field.form!)
    // What is still empty is missed when the form is sent.
    const problem = field.validity.valueMissing ? '' : problemOf(field, form.i18n)
    form.errors = { ...form.errors, [name]: problem || undefined }
    const taken = form.values[name]
    change?.(name, form.values)
    // What stands in its place may be what stood there before: the drawing would see nothing new in that.
    if (form.values[name] !== taken && field instanceof HTMLInputElement) field.defaultValue = field.value
    drawAfterPress(root, draw)
  })

  on<HTMLFormElement>(root, 'submit', selector, async (element, event) => {
    event.preventDefault()
    if (form.isSaving) return
    takeUp(element)
    const problems = problemsOf(element, form.i18n) as Errors<Values>
    const errors = Object.keys(problems).length ? problems : (check?.(form.values) ?? {})
    const sender = document.activeElement as HTMLElement
    Object.assign(form, { errors, problem: '', isSaving: !Object.values(errors).some(Boolean) })
    draw()
    if (!form.isSaving) return focusProblem(element)
    try {
      await save(form.values)
    } catch (error) {
      if (isCoded(error, 'INVALID_FIELDS')) form.errors = (error as unknown as { errors: Errors<Values> }).errors
      // Whoever was asked and gave it up goes on typing.
      else if (!isCoded(error, 'DROPPED')) form.problem = failureText(error, form.i18n)
    }
    form.isSaving = false
    draw()
    if (form.problem || Object.keys(form.errors).length) focusProblem(element, sender)
  })
}
