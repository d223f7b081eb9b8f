import { spawn } from 'node:child_process'
import { platform } from './platform/current'

/** Some systems keep the opener running as long as the program that it started. */
const TAKEN_MILLISECONDS = 2000

/**
 * Hands an address or the path of a file to the system, and waits until it has taken it. Windows finds no file by its
 * address where that has letters such as é.
 */
export function openLink(url: string) {
  const [program, ...args] = platform.linkOpener
  return new Promise<void>((resolve, reject) => {
    const refuse = (reason: unknown) => reject(new Error(`The system could not open ${url} (${reason})`))
    const opener = spawn(program, [...args, url], { detached: true, stdio: 'ignore' })
    opener.once('error', (error) => refuse(error.message))
    opener.once('exit', (code) => (code ? refuse(`code ${code}`) : resolve()))
    opener.unref()
    setTimeout(resolve, TAKEN_MILLISECONDS).unref()
  })
}
