/*
 * Looks up once the lock phases that the console's views share.
 */
import { phaseNamed } from '../../core/engine/locks/locks'

export const QUALIFICATION = phaseNamed('qualification')
export const MATCHES = [phaseNamed('individualFinals'), phaseNamed('teamFinals')] as const
