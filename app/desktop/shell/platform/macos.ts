/*
 * Describes macOS to the host. A file dialog is a short JavaScript for Automation script that
 * osascript runs: the request goes in as JSON, and the chosen paths come back one a line for
 * runDialog to split.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Platform } from './platform'
import { runDialog } from './run-dialog'

/** Shows the dialog from the system's own script language. */
const SCRIPT = `function run([json]) {
  const { kind, title, folder, name, multiple, filters } = JSON.parse(json)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  const options = { defaultLocation: Path(folder) }
  if (title) options.withPrompt = title
  if (kind === 'save') return String(app.chooseFileName({ ...options, defaultName: name }))
  options.multipleSelectionsAllowed = multiple
  const types = filters.flatMap((filter) => filter.extensions)
  if (types.length && !types.includes('*')) options.ofType = types
  const chosen = kind === 'folder' ? app.chooseFolder(options) : app.chooseFile(options)
  return [].concat(chosen).map(String).join('\\n')
}`

export const macos: Platform = {
  dataFolder: () => join(homedir(), 'Library', 'Application Support'),
  linkOpener: ['open'],
  // The request is an argument of its own, so quotes in a title or folder cannot break the
  // script's text. Cancelling is told by error number -128 in the error output, because the exit
  // code is the same for other script errors.
  chooseFiles: (dialog) =>
    runDialog('osascript', ['-l', 'JavaScript', '-e', SCRIPT, JSON.stringify(dialog)], (_code, errors) =>
      errors.includes('(-128)'),
    ),
}
