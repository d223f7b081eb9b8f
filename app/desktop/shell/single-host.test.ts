/*
 * Tests how a start settles on a port and records it, with a real folder but a file system that
 * can be told to refuse writing. Both tests share that folder and the switch.
 */
import type * as Fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useFolder } from '../../../tests/support/folder'
import { codedError } from '../../core/errors'
import { startSingleHost } from './single-host'

/**
 * Hoisted, because vi.mock runs before the rest of the module and its factory needs this object.
 */
const disk = vi.hoisted(() => ({ refuses: false }))
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof Fs>()
  const writeFileSync: typeof Fs.writeFileSync = (...args) => {
    if (disk.refuses) throw codedError('EACCES', 'EACCES: permission denied, open')
    fs.writeFileSync(...args)
  }
  return { ...fs, writeFileSync }
})

const folder = useFolder()

test('goes past the ports that Windows keeps for itself, and stays where it found one', async () => {
  const start = async ({ port }: { port: number }) => {
    if (port < 8600) throw codedError('EACCES', 'listen EACCES: permission denied')
    return port
  }
  // Ports 8570 to 8599 are refused in turn. The second start would accept any port, so its 8600
  // comes from the record.
  expect(await startSingleHost(folder, start)).toMatchObject({ server: 8600 })
  expect(await startSingleHost(folder, async ({ port }) => port)).toMatchObject({ server: 8600 })
})

test('tries no other port where its record belongs to somebody else', async () => {
  disk.refuses = true
  const start = vi.fn(async () => 1)
  await expect(startSingleHost(folder, start)).rejects.toThrow('permission denied')
  // The record is written after the port loop, so its EACCES is not taken for a refused port.
  expect(start).toHaveBeenCalledOnce()
})
