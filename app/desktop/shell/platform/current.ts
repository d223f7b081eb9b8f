/*
 * Chooses the platform once, as the module loads; whatever is neither macOS nor Windows counts as
 * Linux.
 */
import { linux } from './linux'
import { macos } from './macos'
import type { Platform } from './platform'
import { windows } from './windows'

const platforms: Partial<Record<NodeJS.Platform, Platform>> = { darwin: macos, win32: windows }

export const platform = platforms[process.platform] ?? linux
