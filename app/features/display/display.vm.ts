/*
 * Holds the state of the hall display for one competition and the operations that change it.
 * followCompetition loads tournament, display state and sessions together. Name, font and colours
 * of a screen go through the save service, with withPatch showing what is not stored yet; the
 * other changes call the repository directly. Either way the answer is a whole new display state,
 * which onStored shows in place of the old one.
 */
import { sessionList } from '../../core/engine/day/participants'
import { cleanColors, type PageEntry, type ScreenView } from '../../core/engine/display/screens'
import { numberedName } from '../../core/engine/display/texts'
import { tvOperations } from '../../core/engine/display/tv.operations'
import type { ChannelInput, DisplayState, PageInput, ScreenPatch } from '../../core/engine/display/tv.store'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

export const TABS = ['rules', 'channels'] as const
export type Tab = (typeof TABS)[number]

/**
 * Lays an unsaved patch over one screen and leaves the given state untouched. An empty name keeps
 * the old one and a missing font keeps the old size; colours pass through cleanColors with the
 * present ones as their fallback.
 */
const withPatch = (tv: DisplayState, ruleId: number, { colors, name, font }: ScreenPatch): DisplayState => ({
  ...tv,
  rules: tv.rules.map((rule) =>
    rule.id === ruleId
      ? { ...rule, name: name || rule.name, font: font ?? rule.font, colors: cleanColors(colors, rule.colors) }
      : rule,
  ),
})

export async function createDisplayViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('tv')
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      // None of the three needs another's result, so they load in parallel, and one failure fails
      // the load.
      const [tournament, tv, { sessions }] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        service.state(tournamentId),
        tournamentService.getTournamentLists(tournamentId, 'sessions'),
      ])
      return { tournament, tv, sessions: sessionList({ sessions: sessions ?? [] }) }
    },
    {
      unsaved: {
        tv: { updateRule: ({ tv }, _id, ruleId, { was: _was, ...patch }) => ({ tv: withPatch(tv, ruleId, patch) }) },
      },
    },
  )
  // Without a competition there is nothing to edit. DisplayViewModel is declared without this
  // null, so callers have to deal with it first.
  if (!competition) return null
  const { i18n, state, saveService, tournamentId, show, may } = competition
  const onStored = (tv: DisplayState) => show({ tv })

  return {
    ...competition,
    mayWrite: may(tvOperations.saveChannel),
    tab: 'rules' as Tab,

    // The patch holds the changed fields and "was" their former values. withPatch never sees the
    // latter, as it is split off in the unsaved handler above.
    saveScreen: ({ id, name }: ScreenView, patch: ScreenPatch, was: ScreenPatch) =>
      saveService.save('tv', 'updateRule', [tournamentId, id, { ...patch, was }], { label: name, onStored }),

    async addScreen(typed: string) {
      const names = state.tv.rules.map(({ name }) => name)
      // A blank name is replaced by a numbered one, chosen with the existing names in view.
      const name = typed.trim() || numberedName(names, (n) => i18n.t('tv.screen', { n }, 'Screen {n}'))
      onStored(await service.addRule(tournamentId, { name }))
    },
    deleteScreen: async (id: number) => onStored(await service.deleteRule(tournamentId, id)),
    addPage: async (ruleId: number, page: PageInput) => onStored(await service.addPage(tournamentId, ruleId, page)),
    updatePage: async ({ id }: PageEntry, page: PageInput, was: PageInput) =>
      onStored(await service.updatePage(tournamentId, id, { ...page, was })),
    deletePage: async (id: number) => onStored(await service.deletePage(tournamentId, id)),
    // The editor passes -1 to move a page up and 1 to move it down.
    movePage: async (id: number, dir: number) => onStored(await service.movePage(tournamentId, id, { dir })),
    async saveChannel(channel: ChannelInput & { name: string }, was?: ChannelInput) {
      // The channel's own name does not count as taken when its field was cleared. A new channel
      // has no id, so here all names count.
      const names = state.tv.channels.filter(({ id }) => id !== channel.id).map(({ name }) => name)
      const name = channel.name.trim() || numberedName(names, (n) => i18n.t('tv.channel', { n }, 'Channel {n}'))
      // The name comes after the spread so that it replaces the typed one. For a new channel "was"
      // stays undefined.
      onStored(await service.saveChannel(tournamentId, { ...channel, name, was }))
    },
    deleteChannel: async (id: number) => onStored(await service.deleteChannel(tournamentId, id)),
  }
}
export type DisplayViewModel = NonNullable<Awaited<ReturnType<typeof createDisplayViewModel>>>
