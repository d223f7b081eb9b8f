/*
 * Tells the desktop from the web by one global of the page; any value but 'desktop', even a
 * missing one, means web.
 */
import type { Runtime } from '../../core/config'

export const detectRuntime = (): Runtime => (window.__MARWEN_RUNTIME__ === 'desktop' ? 'desktop' : 'web')
