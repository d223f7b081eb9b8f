/**
 * Names the page as a string, so nothing is imported here.
 */
export default [{ path: '/prints-adapter', labelKey: 'printsAdapter.navigation.title', component: 'PrintsAdapterPage' }]
