/*
 * Runs the recovery page: it writes the page into the body, then waits for a kit that is chosen or
 * dropped. The function open reads it, and renderViewer shows the active section, which a click in
 * the navigation changes. One kit is kept at a time and gives way only when the next has been
 * read. The listeners sit on document, so they outlast each replacement of the markup.
 */
import { messageOf } from '../core/errors'
import { html, trustedHtml } from '../core/ui/html'
import { type Kit, loadSqliteEngine, openKit } from './kit'
import styles from './recovery.css?inline'
import { notice, SECTIONS, text } from './sections'

const LANDING = html`
  <section class="landing">
    <h1>Recovery Mode</h1>
    <p>
      <strong>Database unavailable.</strong>
      Recovery Mode lets you inspect the latest backup and export data for reimport into a fresh Marwen or Ianseo installation.
    </p>
    ${notice('warning', 'Open a .zip Recovery Kit to browse tournament data, archers, sessions, and scores without requiring MariaDB or WAMP.')}
    <label class="file">📂 Open Recovery Kit<input type="file" accept=".zip,application/zip" data-role="file"></label>
    <p class="hint">Or drag &amp; drop a .zip Recovery Kit file anywhere on this page.</p>
  </section>`

const PAGE = html`
  <style>${trustedHtml(styles)}</style>
  <header class="bar"><b>Marwen</b><span class="badge">Recovery</span><span data-role="title">No kit loaded</span></header>
  <div data-role="status" aria-live="polite"></div>
  <main data-role="main">${LANDING}</main>`

let kit: Kit | undefined
/**
 * A key of SECTIONS. It stays when another kit is opened, so that one starts in the same section.
 */
let active = 'summary'
let latest = 0

const part = (role: string) => document.querySelector<HTMLElement>(`[data-role=${role}]`)!

function show(status: unknown) {
  part('status').innerHTML = html`${status}`.toString()
}
const busy = (message: string) => show(html`<p class="busy">${message}</p>`)

function renderViewer(opened: Kit) {
  const { tournamentCode } = opened.manifest
  part('title').textContent = tournamentCode ? `${tournamentCode} — Recovery` : 'Recovery'
  part('main').innerHTML = html`
    <div class="viewer">
      <nav aria-label="Sections">
        ${Object.entries(SECTIONS).map(
          ([id, { label }]) =>
            html`<button type="button" data-section="${id}" ${id === active && html`aria-current="true"`}>${label}</button>`,
        )}
      </nav>
      <div class="content">${SECTIONS[active]!.render(opened)}</div>
    </div>`.toString()
}

/** Opens a kit in place of the last one, which stays when this one cannot be read. */
async function open(file: Blob) {
  // Each call takes a number, and only the newest may show its outcome. If file 1 is still being
  // read when file 2 is dropped, latest is 2, so the kit of file 1 is closed unseen, and an error
  // in it is not shown.
  const turn = ++latest
  try {
    busy(text('loadingEngine'))
    // openKit waits for the engine as well; starting it here first gives each of the two steps its
    // own message.
    await loadSqliteEngine()
    busy(text('loadingKit'))
    const opened = await openKit(file)
    if (turn !== latest) return opened.close()
    kit?.close()
    kit = opened
    show('')
    renderViewer(kit)
  } catch (error) {
    if (turn === latest) show(notice('danger', messageOf(error)))
  }
}

function download(name: string, type: string, content: BlobPart) {
  const href = URL.createObjectURL(new Blob([content], { type }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  // Revoking at once could take the content away before the browser has fetched it.
  setTimeout(() => URL.revokeObjectURL(href), 2000)
}

const downloads: Record<string, (kit: Kit, code: string) => void> = {
  database: (opened, code) => download(`${code}_database.sqlite`, 'application/x-sqlite3', opened.export()),
  diagnostic({ manifest, diagnostic }, code) {
    const report = { manifest, diagnostic, exportedAt: new Date().toISOString() }
    download(`${code}_diagnostic.json`, 'application/json', JSON.stringify(report, null, 2))
  },
}

document.body.innerHTML = PAGE.toString()
document.addEventListener('change', ({ target }) => {
  const { files } = target as HTMLInputElement
  if (files?.[0])
    open(files[0])
    // The same file can be chosen again.
  ;(target as HTMLInputElement).value = ''
})
// Without this the browser does not accept a drop on the page.
document.addEventListener('dragover', (event) => event.preventDefault())
document.addEventListener('drop', (event) => {
  event.preventDefault()
  const file = event.dataTransfer?.files[0]
  // Either sign is enough, as a browser can leave the type of a file empty.
  if (file && (file.name.endsWith('.zip') || file.type === 'application/zip')) open(file)
})
document.addEventListener('click', ({ target }) => {
  const { section, download: wanted } = (target as HTMLElement).dataset
  if (!kit) return
  if (wanted) downloads[wanted]!(kit, kit.manifest.tournamentCode || 'recovery')
  if (!section) return
  active = section
  renderViewer(kit)
  // renderViewer has replaced the button that was clicked, so the focus goes to its successor.
  document.querySelector<HTMLElement>(`[data-section=${section}]`)?.focus()
})
