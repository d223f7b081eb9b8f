// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createI18n } from './i18n'

async function translator(locale = 'fr') {
  const i18n = createI18n()
  // Registered before any language is loaded, so every test that uses this helper also relies on
  // loading to keep these texts. The gaps differ on purpose: `leer` is empty in German but absent
  // in English.
  i18n.registerNamespace('test', {
    de: { ja: 'Ja', leer: '' },
    fr: { ja: 'Oui', non: 'Non', leer: 'plein', count: '{{n}} archers, {n} cibles' },
    en: { ja: 'Yes', non: 'No', english: 'English only', deep: { number: 3, list: [1, 2] } },
  })
  await i18n.setLocale(locale)
  return i18n
}

// Only an absent text falls back; the empty German `leer` counts as found. German tries French
// before English, so `non` gives "Non" and not "No". Leaves that are no texts are turned into
// them, as 3 into "3", and a key found nowhere comes back itself.
test.each([
  ['de', 'test.ja', 'Ja'],
  ['de', 'test.non', 'Non'],
  ['de', 'test.english', 'English only'],
  ['de', 'test.leer', ''],
  ['en', 'test.non', 'No'],
  ['en', 'test.leer', 'plein'],
  ['fr', 'test.deep.number', '3'],
  ['fr', 'test.nowhere', 'test.nowhere'],
])('in %s the key %s gives %j', async (locale, key, text) => {
  expect((await translator(locale)).t(key)).toBe(text)
})

test.each([
  ['fr', 'Tableau'],
  ['es', 'Cuadro'],
])('has in %s what every screen shows once all is loaded, and until then what home shows', async (locale, bracket) => {
  const i18n = createI18n()
  await i18n.setLocale(locale)
  const texts = () => ['common.cancel', 'finals.bracket'].map((key) => i18n.t(key))
  // A key without a text comes back as it is, dot included, so a text without a dot shows that the
  // key was found.
  expect(texts()).toEqual([expect.not.stringContaining('.'), 'finals.bracket'])
  await i18n.loadAll()
  expect(texts()).toEqual([expect.not.stringContaining('.'), bracket])
})

test('fills placeholders in texts and fallbacks, one variable after another', async () => {
  const { t } = await translator()
  expect(t('test.count', { n: 5 })).toBe('5 archers, 5 cibles')
  expect(t('test.none', 'Annuler')).toBe('Annuler')
  // `a` goes in first and gives "{b} $& {{c}}"; then `b` fills the placeholder that `a` brought.
  // "$&" stays as written because a function supplies the replacement, and `{{c}}` stays because
  // no variable has its name.
  expect(t('test.none', { a: '{b} $&', b: 2 }, '{a} {{c}}')).toBe('2 $& {{c}}')
})

// French counts 0 as one. Plain "pt" would do so too, but its plurals follow the rules of
// Portugal, hence "0 rows".
test.each([
  ['en', ['0 rows', '1 row', '2 rows']],
  ['fr', ['0 row', '1 row', '2 rows']],
  ['pt', ['0 rows', '1 row', '2 rows']],
])('has in %s other words for one than for many', async (locale, texts) => {
  const { t } = await translator(locale)
  expect([0, 1, 2].map((n) => t('test.none', { n }, '{n} {n|row|rows}'))).toEqual(texts)
})

test('keeps the texts of a module that registered them before the language was loaded', async () => {
  const i18n = await translator('de')
  expect(i18n.t('test.ja')).toBe('Ja')
  expect(i18n.t('meta.nativeName')).toBe('Deutsch')
})

test('loads of a module the texts of the language alone, and those of another once it is chosen', async () => {
  const i18n = await translator('en')
  const read: string[] = []
  const file = (locale: string) => async () => {
    read.push(locale)
    return { hello: locale }
  }
  await i18n.addNamespace('greeter', { './i18n/en.json': file('en'), './i18n/fr.json': file('fr') })
  // The first item is the text shown, the others are the files read so far: the French one has not
  // been touched yet.
  expect([i18n.t('greeter.hello'), ...read]).toEqual(['en', 'en'])
  await i18n.setLocale('fr')
  await i18n.setLocale('en')
  await i18n.setLocale('fr')
  // English and French were each chosen again, yet each file was read once.
  expect([i18n.t('greeter.hello'), ...read]).toEqual(['fr', 'en', 'fr'])
})

test('shows the language that was chosen last, whichever texts come first', async () => {
  const i18n = await translator('en')
  let arrive = (_texts: object) => {}
  const texts = new Promise<object>((resolve) => {
    arrive = resolve
  })
  // English is showing and this module has no English file, so nothing waits here; the German file
  // is asked for by the next choice.
  await i18n.addNamespace('slow', { './i18n/de.json': () => texts as Promise<Record<string, unknown>> })
  const first = i18n.setLocale('de')
  expect(await i18n.setLocale('fr')).toBe('fr')
  arrive({})
  // German was chosen first but its texts came last. Its call finds that French has been chosen
  // since, changes nothing and answers the language that shows.
  expect([await first, i18n.getLocale()]).toEqual(['fr', 'fr'])
})

test('answers English for a language it does not speak, and tells every listener', async () => {
  const i18n = await translator()
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  // This listener is added first and so is called first; its error is logged, and the next one
  // must still hear of the change.
  i18n.onChange(() => {
    throw new Error('broken')
  })
  const stop = i18n.onChange((locale) => heard.push(locale))
  // Codes must match exactly: "pt-BR" is not cut down to "pt" here, as the detection of the
  // browser's language would do.
  expect(await i18n.setLocale('pt-BR')).toBe('en')
  stop()
  await i18n.setLocale('fr')
  expect(heard).toEqual(['en'])
  expect(error).toHaveBeenCalledWith('[i18n] listener error', expect.any(Error))
})

// Only the first two letters count, so "de-CH" gives "de". The single `language`, here "en-US", is
// asked only when the list is empty; a list without a known language gives the fallback, French.
test.each([
  [['de-CH', 'en'], 'de'],
  [['zh', 'zh-TW'], 'fr'],
  [[], 'en'],
])('speaks to a browser that prefers %j in %s', async (languages, locale) => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('en-US')
  expect(createI18n().detectBrowserLocale()).toBe(locale)
})

test('translates marked elements', async () => {
  const i18n = await translator()
  // The empty key must leave its element alone, and a title is written into the attribute without
  // touching the content.
  document.body.innerHTML = '<p data-i18n="test.ja">x</p><p data-i18n="">kept</p><i data-i18n-title="test.non"></i>'
  i18n.applyToDocument(document.body)
  expect(document.body.innerHTML).toBe(
    '<p data-i18n="test.ja">Oui</p><p data-i18n="">kept</p><i data-i18n-title="test.non" title="Non"></i>',
  )
})

test('lists the languages by their own names', async () => {
  // Only French has been loaded here, so the names of the other languages come from the table of
  // locales.
  const locales = (await translator()).getAvailableLocales()
  expect(locales.map((locale) => locale.code)).toEqual(['fr', 'en', 'es', 'de', 'it', 'pt', 'nl'])
  expect(locales[0]).toMatchObject({ value: 'fr', nativeName: 'Français', completeness: 'principal' })
})
