import { join } from 'node:path'

/**
 * The folder of the sources, wherever the running program was built to. Configuration, data and logs stay in it from
 * release to release. Files that a release brings along are found by `import.meta.dirname`, as if nothing were built.
 */
export const appFolder = join(import.meta.dirname, '../..')
