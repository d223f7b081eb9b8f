/**
 * Leads the path /toss to the page named TossPage.
 */
export default [{ path: '/toss', labelKey: 'toss.navigation.title', component: 'TossPage' }]
