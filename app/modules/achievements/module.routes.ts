/**
 * Ties the path /achievements to its page and label.
 */
export default [{ path: '/achievements', labelKey: 'achievements.navigation.title', component: 'AchievementsPage' }]
