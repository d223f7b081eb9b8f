/*
 * Runs findFaults on one small page and on altered copies of it, and compares the lines it yields
 * with the expected ones. The unaltered page serves as the model, with the same list and interface
 * texts, so a case differs from it in its page alone. An empty list of faults means that the guide
 * holds.
 */
import { expect, test } from 'vitest'
import { findFaults, type Guides } from './guides'

/**
 * The text of sum has no letter outside its placeholders, so the finder makes no pattern of it and
 * “12 / 24” finds no key.
 */
const texts = {
  field: 'Field',
  print: 'Print the plan',
  free: 'Place {position} is free',
  count: 'Count',
  sum: '{n} / {total}',
}
const shown = { screens: ['/field'], pictures: [] }
/**
 * “Place 3A is free” matches the text of free, whose {position} stands for any run of characters.
 */
const section = { title: 'Print', content: 'Open “Field”, then “Print the plan”. “Place 3A is free” goes away.' }
const page = {
  title: 'Who shoots where',
  summary: 'For judges.',
  sections: [section],
  relatedRoutes: [{ label: 'Field', route: '/field?view=list' }],
}
/**
 * Changes replace whole fields of the page, while its list entry keeps the given reading time.
 */
const guidesWith = (changes: object, readingTime = 1): Guides => ({
  pages: { field: { ...page, ...changes } },
  list: [{ id: 'field', title: page.title, summary: page.summary, complexity: 'beginner', readingTime }],
  texts,
})
/**
 * Appends to the content, so that what the model quotes is still there and only the added words
 * can be at fault.
 */
const saying = (content: string) => ({ sections: [{ ...section, content: `${section.content} ${content}` }] })

test.each([
  ['are true', {}, []],
  ['are true in French', saying('Ouvrez «\u00a0Field\u00a0».'), []],
  ['are true in German', saying('„Field“ öffnen, dann „Print the plan“.'), []],
  ['name a button that is not there', saying('Press “Print all”.'), ['field: the interface does not say “Print all”']],
  ['quote what is no word of a screen', saying('Type “12 / 24”.'), ['field: the interface does not say “12 / 24”']],
  [
    'quote another text than the model',
    saying('Press “Count”.'),
    ['field: “Count” is another text than those of the other languages'],
  ],
  [
    'leave out what the model quotes',
    { sections: [{ ...section, content: 'Open “Field”. “Place 3A is free” goes away.' }] },
    [expect.stringContaining('field: nothing stands for “Print the plan”')],
  ],
  ['leave a quotation open', saying('Press “Field.'), [expect.stringContaining('field: a quotation does not end')]],
  [
    'lead nowhere',
    { relatedRoutes: [{ label: 'Field', route: '/fields' }] },
    ['field: no screen has the address /fields', expect.stringContaining('field: is')],
  ],
  [
    'show a picture that is not there',
    { sections: [{ ...section, image: { src: './field.png', alt: '' } }] },
    ['field: there is no picture ./field.png', expect.stringContaining('field: is')],
  ],
  ['lack a section', { sections: [] }, [expect.stringContaining('field: is')]],
  ['take longer than the list says', saying('word '.repeat(200)), ['field: takes 2 min, not 1']],
])('finds out where guides %s', (_, changes, faults) => {
  expect([...findFaults(guidesWith(changes), guidesWith({}), shown)]).toEqual(faults)
})

test('misses a guide that a language lacks', () => {
  // The ids come from both sets of pages, so one that only the model has is still visited.
  const faults = [...findFaults({ ...guidesWith({}), pages: {} }, guidesWith({}), shown)]
  expect(faults).toEqual(['field: is missing'])
})
