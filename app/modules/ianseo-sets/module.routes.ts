/**
 * Registers the single page of the module under its path.
 */
export default [{ path: '/ianseo-sets', labelKey: 'ianseoSets.navigation.title', component: 'IanseoSetsPage' }]
