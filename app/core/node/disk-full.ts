import { codedError, isCoded } from '../errors'

/** Says in the user's language that there was no room for the files. */
export async function orDiskFull<T>(work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    const isFull = isCoded(error, 'ENOSPC') || isCoded(error, 'SQLITE_FULL')
    throw isFull ? codedError('DISK_FULL', 'errors.diskFull', { status: 507 }) : error
  }
}
