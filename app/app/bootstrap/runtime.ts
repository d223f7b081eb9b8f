import type { Runtime } from '../../core/config'

declare global {
  interface Window {
    /** Set by the desktop shell, beside its bridge. */
    __MARWEN_RUNTIME__?: string
  }
}

export const detectRuntime = (): Runtime => (window.__MARWEN_RUNTIME__ === 'desktop' ? 'desktop' : 'web')
