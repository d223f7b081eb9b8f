/*
 * Joins two screens under one address: the editor for preparing the display and the player that
 * shows it. The location hash is read once, when the view model is created; from then on the view
 * model itself decides which of the two is rendered and bound.
 */
import './display.css'
import { playerAt } from '../../core/ui/player-address'
import type { ServiceLocator } from '../../core/ui/services'
import { createDisplayViewModel, type DisplayViewModel } from './display.vm'
import { bindEditor, renderEditor } from './editor.view'
import { bindPlayer, renderPlayer } from './player/player.view'
import { createPlayerViewModel, type PlayerViewModel } from './player/player.vm'

type ViewModel = PlayerViewModel | DisplayViewModel

/**
 * The property "shown" marks a player. The operator throws on null, so a view model that came out
 * as null must not get this far.
 */
const isPlayer = (vm: ViewModel): vm is PlayerViewModel => 'shown' in vm

/** The same address prepares the screens in the hall, and plays the one that it names. */
export function createViewModel(locator: ServiceLocator) {
  const shown = playerAt(location.hash)
  return shown ? createPlayerViewModel(locator, shown) : createDisplayViewModel(locator)
}

export const render = (vm: ViewModel) => (isPlayer(vm) ? renderPlayer(vm) : renderEditor(vm))

export function bind(container: HTMLElement, vm: ViewModel) {
  if (isPlayer(vm)) bindPlayer(container, vm)
  else bindEditor(container, vm)
}
