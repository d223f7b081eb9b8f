import { expect, test } from 'vitest'
import { useFolder } from '../../../tests/support/folder'
import { codedError } from '../../core/errors'
import { startSingleHost } from './single-host'

const folder = useFolder()

test('goes past the ports that Windows keeps for itself, and stays where it found one', async () => {
  const start = async ({ port }: { port: number }) => {
    if (port < 8600) throw codedError('EACCES', 'listen EACCES: permission denied')
    return port
  }
  expect(await startSingleHost(folder, start)).toMatchObject({ server: 8600 })
  expect(await startSingleHost(folder, async ({ port }) => port)).toMatchObject({ server: 8600 })
})
