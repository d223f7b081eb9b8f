/**
 * Ties the path `/notes` to the page `NotesPage`.
 */
export default [{ path: '/notes', component: 'NotesPage' }]
