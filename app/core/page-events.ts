/** What parts of the page tell each other over the window without knowing each other, and what comes along. */
interface PageEvents {
  /** Somebody else is signed in, or may do other things now: the new state. */
  'marwen:auth-changed': object
  /** The page's idea of who is signed in is out of date, and start-up asks anew. */
  'marwen:auth-refresh': undefined
  /** Settings that show all over the page: the new ones. */
  'marwen:settings-changed': object
  'marwen:tournament-changed': undefined
  /** The database is another one than that on which this page was opened, or competitions have other ids by now. */
  'marwen:database-replaced': undefined
  /** The present screen is to be opened again. */
  'marwen:route-retry': undefined
  /** Something that menu or header show has changed. */
  'marwen:shell-meta-changed': { newVersion: string } | undefined
  'marwen:open-command-palette': undefined
  /** The browser has got a file to keep: its name, and what to say of it first. */
  'marwen:file-saved': { name: string; title?: string; isAgain: boolean }
  /** The computer's link to a web edition has changed. */
  'marwen:remote-sync-changed': undefined
  /** A screen has been read again, or could not be. */
  'marwen:read': undefined
  /** Somebody has taken a competition back to its state of the moment `to`. */
  'marwen:competition-restored': { tournamentId: number; to: string }
  /** A write met a lock: the padlocks of the competition read their state again. */
  'mw:lock-refused': { bit?: number }
  /** Other phases of a competition are locked now than this page knew: its mask `ToBlock`. */
  'mw:locks-changed': { tournamentId: number; toBlock: number }
}

export const sendPageEvent = <Name extends keyof PageEvents>(name: Name, detail?: PageEvents[Name]) =>
  window.dispatchEvent(new CustomEvent(name, { detail }))

export const onPageEvent = <Name extends keyof PageEvents>(
  name: Name,
  listener: (detail: PageEvents[Name]) => unknown,
) => window.addEventListener(name, (event) => listener((event as CustomEvent<PageEvents[Name]>).detail))
