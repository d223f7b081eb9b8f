/** Under which names the installation's own settings stand among the parameters of modules. */
export const SETTINGS_MODULE_NAME = 'Marwen'
export const SETTINGS_TOURNAMENT_ID = 0
