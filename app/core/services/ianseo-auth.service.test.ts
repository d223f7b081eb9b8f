import { expect, test, vi } from 'vitest'
import { createIanseoAuthService } from './ianseo-auth.service'

type Options = Parameters<typeof createIanseoAuthService>[0]

test('one switch deploys the module where it is missing, and asks for a login then', async () => {
  let deployed = false
  const steps: string[] = []
  const answer = (step: string) =>
    vi.fn(async () => {
      steps.push(step)
      deployed ||= step === 'deploy'
      return { deployed }
    })
  const repository = { getStatus: answer('status'), deploy: answer('deploy'), setEnabled: answer('enabled') }
  const service = createIanseoAuthService({
    ianseoAuthRepository: repository,
    deviceAuthService: null,
  } as unknown as Options)
  expect(service.getState()).toEqual({ loaded: false })
  await service.initialize()
  await service.requireLogin(true)
  await service.requireLogin(false)
  expect(await service.requireLogin(true)).toEqual({ loaded: true, deployed: true })
  expect(steps).toEqual(['status', 'deploy', 'enabled', 'enabled', 'enabled'])
  expect(repository.setEnabled.mock.calls).toEqual([[{ enabled: true }], [{ enabled: false }], [{ enabled: true }]])
})
