/**
 * Declares the module's one route, which leads to the AssistantPage component.
 */
export default [{ path: '/assistant', labelKey: 'assistant.navigation.title', component: 'AssistantPage' }]
