import { join } from 'node:path'
import { createModuleFolders } from '../../../core/node/module-folders'

/** The folder that holds the API's; configuration, data and logs stay in it from build to build. */
export const appFolder = join(import.meta.dirname, '../../..')

export const pageFolder = process.env.MARWEN_PAGE_FOLDER ?? join(appFolder, '../dist/page')

export const moduleFolders = createModuleFolders({
  pageFolder,
  othersFolder: process.env.MARWEN_MODULES_FOLDER ?? join(appFolder, '../modules'),
})
