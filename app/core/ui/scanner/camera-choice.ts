/*
 * Turns the cameras that an opened `Camera` has listed into a row of chips, the one in use marked
 * as pressed; acting on a click is left to the caller.
 */
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'
import type { Camera } from './camera'

/**
 * A name of 24 characters stays whole; one of 25 is cut to 22 and an ellipsis.
 */
const LONGEST_LABEL = 24

/** The cameras of the device, where there are several; a click on a `data-camera` chooses one. */
export function renderCameras(camera: Pick<Camera, 'cameras' | 'current'>, { t }: Translator): Html | false {
  const cameras = camera.cameras()
  return (
    cameras.length > 1 &&
    html`
      <div class="mw-row">
        ${cameras.map(({ deviceId, label }, index) => {
          const name = label || t('common.camera', { index: index + 1 }, 'Camera {index}')
          const short = name.length > LONGEST_LABEL ? `${name.slice(0, LONGEST_LABEL - 2)}…` : name
          return html`<button class="mw-chip" type="button" data-camera="${deviceId}" aria-pressed="${String(deviceId === camera.current())}">${short}</button>`
        })}
      </div>`
  )
}
