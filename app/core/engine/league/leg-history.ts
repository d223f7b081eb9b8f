import type { LeagueSettings, LeagueStage } from './league-settings'

const isSameLeg = (one: LeagueStage, other: LeagueStage) =>
  one.order === other.order && one.tournamentId === other.tournamentId

/** Nobody has synchronised it yet. */
const asNew = ({ status, tournamentId }: LeagueStage) => ({
  status: status === 'missing' && !tournamentId ? status : 'linked',
  lastSyncAt: null,
  lastSyncMatched: 0,
  lastSyncUnmatched: 0,
  isProvisional: false,
})

/**
 * What becomes of the stored legs with new settings: each keeps what is stored of its synchronisation, whatever was sent,
 * and `left` are those whose points stand there for a competition that is theirs no more.
 */
export function followLegs(settings: LeagueSettings, stored: LeagueSettings) {
  const stages = settings.stages.map((stage) => {
    const before = stored.stages.find((other) => isSameLeg(other, stage))
    if (!before) return { ...stage, ...asNew(stage) }
    const { status, lastSyncAt, lastSyncMatched, lastSyncUnmatched, isProvisional } = before
    return { ...stage, status, lastSyncAt, lastSyncMatched, lastSyncUnmatched, isProvisional }
  })
  const hasPoints = new Set(stages.filter(({ lastSyncAt }) => lastSyncAt).map(({ order }) => order))
  return {
    settings: { ...settings, stages },
    left: stored.stages.filter(({ order, lastSyncAt }) => lastSyncAt && !hasPoints.has(order)),
  }
}
