/*
 * Looks for programs on this machine by building a list of candidate paths and taking the first
 * that may be run. The order of the list is therefore the order of preference, and nothing is
 * started to find out. Where no candidate fits, the answer is undefined.
 */
import { accessSync, constants } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

/** The first of the named programs that stands on the machine's path. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  // The name counts before the folder: names a and b in folders /x and /y are tried as /x/a, /y/a,
  // /x/b, /y/b.
  return firstRunnable(names.flatMap((name) => folders.map((folder) => join(folder, name))))
}

/** The Chromium-family browser of this machine. */
export function findBrowser(): string | undefined {
  if (process.platform === 'win32') return firstRunnable(windowsBrowsers())
  if (process.platform === 'darwin') return firstRunnable(macBrowsers())
  return findProgram('google-chrome-stable', 'google-chrome', 'chromium', 'chromium-browser', 'microsoft-edge-stable')
}

const macBrowsers = () =>
  ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
    ['/Applications', join(homedir(), 'Applications')].map((folder) => `${folder}/${name}.app/Contents/MacOS/${name}`),
  )

/**
 * A folder variable that is not set leaves its candidates out.
 */
const windowsBrowsers = () =>
  [
    'Google/Chrome/Application/chrome.exe',
    'Chromium/Application/chrome.exe',
    'Microsoft/Edge/Application/msedge.exe',
  ].flatMap((file) =>
    [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA].flatMap((folder) =>
      folder ? [join(folder, file)] : [],
    ),
  )

function firstRunnable(files: string[]) {
  return files.find((file) => {
    // accessSync throws for a missing file as for a forbidden one. On Windows it only tells
    // whether the file exists.
    try {
      accessSync(file, constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}
