/*
 * Describes Windows to the host. A file dialog is a PowerShell script with the request written
 * into it, which shows a Windows Forms dialog and prints the chosen paths for runDialog to split.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { FileDialog, Platform } from './platform'
import { runDialog } from './run-dialog'

/** A hidden topmost form owns the dialog, which would otherwise open behind the window. */
const SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$options = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('OPTIONS')) | ConvertFrom-Json
if ($options.kind -eq 'folder') {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $options.title
  $dialog.SelectedPath = $options.folder
} else {
  $dialog = if ($options.kind -eq 'save') { New-Object System.Windows.Forms.SaveFileDialog }
            else { New-Object System.Windows.Forms.OpenFileDialog -Property @{ Multiselect = $options.multiple } }
  $dialog.Title = $options.title
  $dialog.InitialDirectory = $options.folder
  $dialog.FileName = $options.name
  $dialog.Filter = $options.filter
}
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($owner) -eq 'OK') {
  if ($options.kind -eq 'folder') { $dialog.SelectedPath } else { $dialog.FileNames }
}`

function script(dialog: FileDialog) {
  // Windows Forms wants name and patterns in turn: Images with png and jpg becomes
  // "Images|*.png;*.jpg", and the extension * becomes "*.*".
  const filter = dialog.filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|')
  // Base64 holds neither quotes nor dollar signs, so no title or path can end the quoted string in
  // the script, or act as a replacement pattern in replace().
  const options = Buffer.from(JSON.stringify({ ...dialog, filter })).toString('base64')
  // PowerShell expects -EncodedCommand as Base64 of UTF-16LE text.
  return Buffer.from(SCRIPT.replace('OPTIONS', options), 'utf16le').toString('base64')
}

export const windows: Platform = {
  dataFolder: () => process.env.APPDATA || join(homedir(), 'AppData', 'Roaming'),
  linkOpener: ['rundll32', 'url.dll,FileProtocolHandler'],
  // A cancelled dialog prints nothing and is no error, so it gives an empty list without a cancel
  // check, and every failure is reported.
  chooseFiles: (dialog) =>
    runDialog('powershell', ['-NoProfile', '-STA', '-EncodedCommand', script(dialog)], () => false),
}
