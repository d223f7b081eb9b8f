/** The people that a race needs on the field; `min` is how few spotters can do. */
export function staffing(targets = 10, { manualTiming = true, relay = false } = {}) {
  const spotters = Math.max(1, targets)
  return [
    { role: 'announcer', count: 1 },
    { role: 'results', count: 2 },
    { role: 'start', count: 1 },
    { role: 'spotters', count: spotters, min: Math.ceil(spotters / 2) },
    { role: 'penaltyLoop', count: 2 },
    { role: 'officials', count: relay ? 4 : 3 },
    { role: 'timing', count: manualTiming ? 3 : 1 },
    { role: 'judges', count: 3 },
  ]
}
