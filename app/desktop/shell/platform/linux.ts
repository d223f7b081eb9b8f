/*
 * Describes Linux to the host, with file dialogs borrowed from the desktop's own programs. A
 * dialog request is turned into the arguments of zenity, or of kdialog where zenity is not found,
 * and runDialog turns what the program prints into paths.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { findProgram } from '../programs'
import type { FileDialog, Platform } from './platform'
import { runDialog } from './run-dialog'

/**
 * Extensions png and * become "*.png *".
 */
const patterns = ({ extensions }: FileDialog['filters'][number]) =>
  extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' ')

/**
 * Without a name the path ends in a slash, as in /home/me/, so that zenity opens the folder
 * instead of selecting it in its parent.
 */
const zenity = ({ kind, title, folder, name, multiple, filters }: FileDialog) => [
  '--file-selection',
  `--title=${title}`,
  `--filename=${join(folder, name || '/')}`,
  ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
  ...(kind === 'folder' ? ['--directory'] : []),
  ...(multiple ? ['--multiple', '--separator=\n'] : []),
  ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter)}`),
]

const KDIALOG_KINDS = { open: '--getopenfilename', folder: '--getexistingdirectory', save: '--getsavefilename' }

const kdialog = ({ kind, title, folder, name, multiple, filters }: FileDialog) => [
  '--title',
  title,
  ...(multiple ? ['--multiple', '--separate-output'] : []),
  KDIALOG_KINDS[kind],
  join(folder, name),
  ...(kind === 'folder' ? [] : [filters.map((filter) => `${filter.name} (${patterns(filter)})`).join('\n')]),
]

/**
 * Both programs exit with 1 when the user cancels; other failures reach the caller as errors.
 */
const isCancel = (code: unknown) => code === 1

export const linux: Platform = {
  dataFolder: () => process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'),
  linkOpener: ['xdg-open'],

  async chooseFiles(dialog) {
    const program = findProgram('zenity')
    if (program) return runDialog(program, zenity(dialog), isCancel)
    const other = findProgram('kdialog')
    if (other) return runDialog(other, kdialog(dialog), isCancel)
    throw new Error('File dialogs need zenity or kdialog; install one of them.')
  },
}
