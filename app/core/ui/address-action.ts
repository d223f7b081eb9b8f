/**
 * What the address asks a screen to do at once, as in "#/results?action=export-scoresheets". It is taken out of the
 * address: whoever comes back to the screen, or changes its language, wants it no second time.
 */
export function takeAction(): string {
  const [screen, query] = location.hash.split('?')
  const action = new URLSearchParams(query).get('action')
  if (action) history.replaceState(history.state, '', screen)
  return action ?? ''
}
