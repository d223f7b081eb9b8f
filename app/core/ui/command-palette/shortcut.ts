/** The keys that open the palette, as they are called on this computer. */
export const shortcutHint = () => (navigator.platform.includes('Mac') ? '⌘K' : 'Ctrl K')
