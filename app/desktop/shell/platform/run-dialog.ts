import { execFile } from 'node:child_process'

/** Runs a program that shows a file dialog and prints one chosen path a line. */
export function runDialog(program: string, args: string[], isCancel: (code: unknown, errors: string) => boolean) {
  return new Promise<string[]>((resolve, reject) => {
    execFile(program, args, { windowsHide: true }, (error, output, errors) => {
      if (!error) resolve(output.split(/\r?\n/).filter(Boolean))
      else if (isCancel(error.code, errors)) resolve([])
      else reject(new Error(`The file dialog failed: ${errors || error.message}`))
    })
  })
}
