import { accessSync, constants, existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ServerCheck } from '../../../../core/server-setup'
import type { ApiConfig } from '../../config/config'
import { mayWrite } from '../../lib/cross-origin'
import type { ApiRequest } from '../../lib/request'

function isWritable(folder: string) {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/** Set-up ends with a file in this folder, or makes the folder. A configured server does without. */
function checkConfigFolder({ file }: ApiConfig): ServerCheck {
  const folder = dirname(file)
  const tested = existsSync(folder) ? folder : dirname(folder)
  return { id: 'config_writable', label: `Writable config directory (${tested})`, ok: isWritable(tested) }
}

/**
 * Over plain http, the server knows its own page by the address that the browser asked for. Where a proxy keeps that to
 * itself, whatever the page changes is refused as another site's.
 */
function checkProxy({ config, headers, host }: ApiRequest): ServerCheck {
  const { referer = '' } = headers
  const origin = URL.canParse(referer) ? new URL(referer).origin : undefined
  const ok = mayWrite(config.CORS_ALLOW_ORIGIN, { host, headers: { ...headers, origin } })
  return { id: 'proxy_host', label: `Address of the page passed on by the proxy (Host: ${host})`, ok }
}

/** What the server needs from the machine and the network around it. */
export function checkEnvironment(request: ApiRequest) {
  const checks = [...(request.config.isFirstRun ? [checkConfigFolder(request.config)] : []), checkProxy(request)]
  const failed = checks.filter(({ ok }) => !ok)
  return { ok: !failed.length, checks, failed }
}
