/*
 * Holds the text of the developer wiki and the search over it. The samples come in through `?raw`,
 * which gives a file's text as a string and does not run it, so the wiki shows a sample just as it
 * stands in its file. `section` builds each entry of `wikiSections` from its id, title, level and
 * content. `searchSections` filters that list by what somebody has typed, and the page draws from
 * both: the hits as its menu, one section as its text.
 */
import lab from '../samples/lab.js?raw'
import viewModel from '../samples/notes/application/notes.vm.js?raw'
import manifest from '../samples/notes/module.manifest.js?raw'
import mount from '../samples/notes/module.mount.js?raw'
import routes from '../samples/notes/module.routes.js?raw'
import page from '../samples/notes/ui/pages/NotesPage.js?raw'
import prompt from '../samples/prompt.txt?raw'
import simpleManifest from '../samples/simple.manifest.js?raw'

/** Something to do, perhaps with the file that comes of it. What stands between ` signs is code. */
export type Step = string | { text: string; code: string }

/** In English alone, as code is. */
export interface WikiSection {
  /**
   * The page puts it into the button's `data-section`, and the store keeps it as
   * `activeSectionId`. It also ends the `titleKey`, so a new id needs a new text key.
   */
  id: string
  /**
   * The page hands this key to `t` together with `title`. The paragraphs, steps and checklists
   * have no such key.
   */
  titleKey: string
  /**
   * The English title. The search reads this one, not what a translation makes of `titleKey`.
   */
  title: string
  /**
   * Stands beside the title in the menu, marked as English. The search does not read it.
   */
  level?: string
  /**
   * One string for each paragraph. The page splits it at the ` signs and sets the odd parts as
   * code, so the signs must come in pairs: a single one would turn the rest of its paragraph into
   * code.
   */
  body?: string[]
  /**
   * The page numbers them, so their order tells what to do first. A step with a file shows its
   * code in the same list item, right below its text.
   */
  steps?: Step[]
  /**
   * Points without numbers. The release section has a checklist and no body, which is why those
   * who read a section give its missing lists an empty default.
   */
  checklist?: string[]
  /**
   * One longer listing, drawn after the body, steps and checklist. Code that belongs to a single
   * step goes into that step instead.
   */
  code?: string
}

/**
 * Derives the text key from the id, so that the two cannot drift apart: `lab` gives
 * `developer-wiki.sections.lab`. The content is spread last, so an `id`, `title` or `level` in it
 * would win over the argument, while the key would still be made from the argument.
 */
const section = (id: string, title: string, level: string, content: Partial<WikiSection>): WikiSection => ({
  id,
  titleKey: `developer-wiki.sections.${id}`,
  title,
  level,
  ...content,
})

/**
 * The order here is the order of the menu, for the search keeps it. The first section is the one
 * that opens when nothing has been chosen, and the one that stays when a search finds nothing, so
 * the list must not be empty. Ids must differ: the page looks for the first section with the
 * chosen id, so of two alike the second could not be opened, and both buttons would be marked as
 * current.
 */
export const wikiSections = [
  section('overview', 'Overview', 'beginner', {
    body: [
      'A module is a small tool with a screen of its own, beside the competition: a folder of JavaScript files that the browser runs as they are. Whoever copies it into Marwen’s folder `modules` finds it under “Modules” in the menu.',
      'There are two ways to build one. An MVVM module has a view model and a page, and runs in Marwen: read “Create an MVVM module”. A simple module is nothing but its manifest; it belongs to other hosts, as do the Lab and the certification, and Marwen does not run it.',
      'A module can do whatever its user may: read names and licences, change scores, delete a competition. Nothing holds it back, so install only those of people you trust. Removing its folder ends it.',
    ],
    checklist: [
      'Begin with the sample, and change one thing at a time.',
      'Try it on a copy of a competition, never on the morning itself.',
      'Set what people have typed as text, never as markup.',
      'Say on the screen what is being waited for, and what has failed.',
    ],
  }),
  section('simple', 'Create a simple module', 'beginner', {
    body: [
      'Other hosts draw the page of a simple module from its manifest: a title, a description, and buttons that call the host’s data services. Marwen does not; there, build an MVVM module.',
      'The sample has two buttons. One reads the qualification scores; the other writes them, and is only there for those who may.',
    ],
    steps: [
      'Create a folder named like the module’s id: small letters, digits and hyphens.',
      'Write `module.manifest.js` there, with the manifest as its default export.',
      'Set `type` to `simple`.',
      'Name in `runtimeCompatibility` the hosts that run it.',
      'Give the page its `titleKey` and `descriptionKey`.',
      'Describe each button under `actions`, with an id and a `labelKey`.',
      'Set its `permission`: `read` for looking, `write` for changing.',
      'Name in `handler` the data service, its method and what it is given.',
      'Write the texts of all keys in `i18n/en.json` and `i18n/fr.json`.',
    ],
    code: simpleManifest,
  }),
  section('mvvm', 'Create an MVVM module', 'guided', {
    body: [
      'Its view model holds the state and does the work, its page shows that state and hands on what is pressed. The sample “notes” is complete: it lists the archers of the selected competition, and keeps a note.',
      'The last of its files, below, is the view model `application/notes.vm.js`. It says when it is loading and what has failed, and asks for the right to write before it saves.',
    ],
    steps: [
      'Create the folder `modules/notes` beside Marwen’s folder `app`. Its name is the module’s id: small letters, digits and hyphens.',
      {
        text: 'Say what the module is in `module.manifest.js`. These five fields are needed, each a text but the last one. The menu shows the `name`, the same in every language; the settings show a `description`, too.',
        code: manifest,
      },
      {
        text: 'Name its page in `module.routes.js`. The file and its function are named after `component`.',
        code: routes,
      },
      {
        text: 'Make it ready in `module.mount.js`, which runs at each visit. Imports need their `.js`. Its texts stand under the module’s id: under the name of one of Marwen’s own screens, such as `results`, they would replace that screen’s.',
        code: mount,
      },
      {
        text: 'Draw the page in `ui/pages/NotesPage.js`. `buildHtml` gives the markup in which `mountNotesPage` then works; an archer’s name goes in as text.',
        code: page,
      },
      'Read the selected competition with `app.data`: `tournament.getCurrent()`, `entries.list()`, `scores.readQualificationScores()`, `officials.list()` and `targets.list()`. `tournament.list()` gives all competitions. Where none is selected, `getCurrent()` gives `null`, and the lists are empty. Rows have the names of Ianseo’s columns. A competition has `ToName` and `ToWhenFrom`. An entry has `EnFirstName` (the family name), `EnName` (the given name), `EnDivision`, `EnClass`, `QuSession` (the session’s number), `QuTarget` and `QuLetter` (the place, such as 12 and B), `QuScore` (0 until there is one) and `EnAthlete`, 1 for who shoots. `targets.list()` alone gives `{ target, session, archers }`, one for each place: its `target` is `10012B` in session 1. To see all columns, write a row to the console.',
      'Keep small values for everybody with `app.settings.get(key, fallback)` and `app.settings.set(key, value)`, which stores texts. What concerns one browser goes into its `localStorage`, which the desktop edition may begin anew.',
      'Use the classes of Marwen, which follow the theme: `im-page` around the page, `mw-page__title` for its title, `mw-btn mw-btn--primary` and `mw-btn mw-btn--secondary`, `mw-input`, `mw-card`. On a phone, a `mw-table` shows each cell with its `data-label`. Style sheets of your own stand in the manifest: `styles: ["./ui/styles/notes.css"]`. Begin each of their rules with `.im-page`: it would change menu and header, too, while your page is open.',
      'Nobody tells your page that its user has left. What it does again and again, such as `setInterval`, it ends itself, once `root.isConnected` is false.',
      'Reload the page, and “Notes” stands in the menu. Where somebody has already chosen modules, turn it on in the settings. A module that is missing there has a mistake in its manifest, which the browser’s console names.',
      'A read fails when Marwen does not answer, sometimes only after a while: say so in words of your own. When the screen says that the module has failed or does not answer, the browser’s console tells where. Reload the page after each change.',
    ],
    code: viewModel,
  }),
  section('lab', 'Test in the Lab', 'required', {
    body: [
      'The Lab is a sandbox that comes with the module kit of other hosts. It is no part of Marwen, and a module that only runs in Marwen does without it.',
      'It loads the modules that its list names, as in the sample, and lets them work on generated competitions.',
    ],
    steps: [
      'Add `lab` to `runtimeCompatibility`.',
      'Add the module to the Lab’s list.',
      'Open the Lab, and choose the module.',
      'Try it as somebody who may write, then read, then nothing.',
      'Generate an empty competition, a small one and a large one.',
      'Let the data services answer slowly, then not at all.',
      'Change the language, and look for texts that stay.',
      'Change the theme, and look for colours that cannot be read.',
      'Make the window as narrow as a phone.',
    ],
    code: lab,
  }),
  section('certification', 'Run module certification', 'required', {
    body: [
      'Other hosts certify a module before they offer it to everybody. Marwen asks for no certificate, and gives none.',
      'The checks are worth passing all the same.',
    ],
    checklist: [
      'The manifest has all its fields, and its id is that of the folder.',
      'Every file that the manifest names is there.',
      'Mounting ends, and gives a view model.',
      'Every text exists in English and French.',
      'Nothing is written without the right to do so.',
      'No text of a user runs as markup.',
      'A failed read leaves a screen that says so.',
      'No other module’s data, texts or styles are touched.',
    ],
  }),
  section('ai', 'AI-friendly prompts', 'assistant', {
    body: [
      'A coding assistant writes a module well when it sees one. Give it the five files of “notes”, what the module is for, and how you will tell that it is done.',
      'Read what it has written before you install it: it can do whatever you may.',
    ],
    code: prompt,
  }),
  section('checklists', 'Release checklist', 'release', {
    checklist: [
      'Raise `version` in the manifest.',
      'Try the module in every host that it names.',
      'Try it in English and French, in light and dark, on a laptop and a phone.',
      'Try it without a competition, and without a network.',
      'Name in `creator` whom to ask when something fails.',
      'Pack the folder as it stands, without what only you need.',
      'Write down what has changed, and what its users must do.',
    ],
  }),
]

/**
 * Gives a list in both cases, so that `flatMap` can lay all steps of a section end to end. The
 * code of a step counts too: a method that stands in a sample alone is still found.
 */
const textsOf = (step: Step) => (typeof step === 'string' ? [step] : [step.text, step.code])

/** The sections in whose English text the words stand as they were typed. */
export function searchSections(query: string): WikiSection[] {
  // Spaces around the words and capitals do not matter: ` Lab ` searches for `lab`. Spaces alone
  // leave an empty text, which every string includes, so all sections come back in their order.
  const searched = query.trim().toLowerCase()
  // Joins what a section says into one lower-case text and looks for the query in it as a whole,
  // not word by word. `certificate` finds the certification section through its first paragraph.
  // The ` signs are still in this text, so `set type to` does not match the step that has signs
  // around `type`. The defaults let a section without steps or checklist pass through the spreads,
  // which would fail on `undefined`.
  return wikiSections.filter(({ title, body = [], steps = [], checklist = [], code = '' }) =>
    [title, ...body, ...steps.flatMap(textsOf), ...checklist, code].join(' ').toLowerCase().includes(searched),
  )
}
