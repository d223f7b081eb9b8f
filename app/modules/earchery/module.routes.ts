/**
 * Ties the path `/earchery` and its menu text to `EArcheryPage`.
 */
export default [{ path: '/earchery', labelKey: 'earchery.navigation.title', component: 'EArcheryPage' }]
