import { expect, test } from 'vitest'
import { findFaults, type Guides } from './guides'

const shown = {
  texts: ['Field', 'Print the plan', 'Place {position} is free', '{n} / {total}'],
  screens: ['/field'],
  pictures: [],
}
const section = { title: 'Print', content: 'Open “Field”, then “Print the plan”. “Place 3A is free” goes away.' }
const page = {
  title: 'Who shoots where',
  summary: 'For judges.',
  sections: [section],
  relatedRoutes: [{ label: 'Field', route: '/field?view=list' }],
}
const guidesWith = (changes: object, readingTime = 1): Guides => ({
  pages: { field: { ...page, ...changes } },
  list: [{ id: 'field', title: page.title, summary: page.summary, complexity: 'beginner', readingTime }],
})
const saying = (content: string) => ({ sections: [{ ...section, content }] })

test.each([
  ['are true', {}, []],
  ['are true in French', saying('Ouvrez «\u00a0Field\u00a0».'), []],
  ['are true in German', saying('„Field“ öffnen, dann „Print the plan“.'), []],
  ['name a button that is not there', saying('Press “Print all”.'), ['field: the interface does not say “Print all”']],
  ['quote what is no word of a screen', saying('Type “12 / 24”.'), ['field: the interface does not say “12 / 24”']],
  ['leave a quotation open', saying('Press “Field.'), ['field: a quotation does not end in: Press “Field.']],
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
  const faults = [...findFaults({ pages: {}, list: guidesWith({}).list }, guidesWith({}), shown)]
  expect(faults).toEqual(['field: is missing'])
})
