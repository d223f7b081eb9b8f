const PATIENCE_MILLISECONDS = 5_000

/** What stands at an address of an outside service; nothing where that is refused. */
export async function fetchFile(address: string): Promise<Uint8Array | undefined> {
  const response = await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MILLISECONDS) })
  const bytes = new Uint8Array(await response.arrayBuffer())
  return response.ok ? bytes : undefined
}
