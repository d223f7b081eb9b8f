/**
 * The page is given by name, so it needs no import.
 */
export default [{ path: '/rulebook', labelKey: 'rulebook.navigation.title', component: 'RulebookPage' }]
