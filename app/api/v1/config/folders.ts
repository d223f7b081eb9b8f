/*
 * Settles both folders once, when the module loads; an environment variable counts even if empty,
 * as `??` replaces only unset ones.
 */
import { join } from 'node:path'
import { appFolder } from '../../../core/node/app-folder'
import { createModuleFolders } from '../../../core/node/module-folders'

export const pageFolder = process.env.MARWEN_PAGE_FOLDER ?? join(appFolder, '../dist/marwen/page')

export const moduleFolders = createModuleFolders({
  pageFolder,
  othersFolder: process.env.MARWEN_MODULES_FOLDER ?? join(appFolder, '../modules'),
})
