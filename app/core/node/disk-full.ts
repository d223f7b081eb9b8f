import { codedError, isCoded } from '../errors'

/** Said in the user's language. */
export const diskFull = () => codedError('DISK_FULL', 'errors.diskFull', { status: 507 })

/** Says that there was no room for the files. */
export async function orDiskFull<T>(work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    const isFull = isCoded(error, 'ENOSPC') || isCoded(error, 'SQLITE_FULL')
    throw isFull ? diskFull() : error
  }
}
