/*
 * Builds a folder tree with real files and links, then checks which modules `createModuleFolders`
 * lists and which paths it resolves to a file. The tree has one module that both folders hold,
 * names that are no module ids, and links that lead out.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useFolder } from '../../../tests/support/folder'
import { createModuleFolders } from './module-folders'

const folder = useFolder()

/**
 * Creates the parent folders first. The files stay empty, as only their presence and place count.
 */
function put(path: string) {
  mkdirSync(join(folder, path, '..'), { recursive: true })
  writeFileSync(join(folder, path), '')
}

test('finds modules beside the page and the application, and serves nothing that lies outside their folders', async () => {
  const folders = createModuleFolders({ pageFolder: join(folder, 'page'), othersFolder: join(folder, 'modules') })
  // Neither folder exists yet, which gives an empty list. The same object must find the modules
  // that are added afterwards.
  expect(folders.list()).toEqual([])

  for (const id of ['toss', 'quiz', 'Upper', 'under_score', '-start']) put(`modules/${id}/module.manifest.js`)
  // 'toss' now lies in both places: it is listed once, and its copy beside the application is not
  // served.
  put('page/modules/toss/module.manifest.js')
  put('modules/empty/readme.txt')
  put('modules/quiz/ui/page.js')
  put('modules/quiz/.env')
  put('secret.json')
  // Both links have a path inside the modules, but their real path lies outside, and that one
  // decides.
  symlinkSync(join(folder, 'secret.json'), join(folder, 'modules/quiz/secret.json'))
  symlinkSync(folder, join(folder, 'modules/linked'))

  expect(folders.list()).toEqual([
    { id: 'quiz', manifestPath: './modules/quiz/module.manifest.js', basePath: './modules/quiz/' },
    { id: 'toss', manifestPath: './modules/toss/module.manifest.js', basePath: './modules/toss/' },
  ])
  expect(await folders.fileAt('quiz/ui/page.js')).toMatch(/page\.js$/)
  // In turn: a link that leads out, steps upwards, a folder, a missing file, a hidden file and a
  // name that no file system takes.
  const refused = ['secret.json', '../../secret.json', 'ui', 'none.js', '.env', '\0'].map((path) => `quiz/${path}`)
  // Nobody takes the place of a module that came with the page.
  for (const path of [...refused, 'toss/module.manifest.js', 'linked/secret.json']) {
    // The path stands in the pair so that a failure shows which one it was.
    expect([path, await folders.fileAt(path)]).toEqual([path, undefined])
  }
})
