/**
 * Ties the path `/developer-wiki` and its menu text to `DeveloperWikiPage`.
 */
export default [
  { path: '/developer-wiki', labelKey: 'developer-wiki.navigation.title', component: 'DeveloperWikiPage' },
]
