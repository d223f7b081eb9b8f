/**
 * Names the module, its version and the host that runs it.
 */
export default {
  sdkVersion: '1.0.0',
  id: 'notes',
  name: 'Notes',
  version: '1.0.0',
  runtimeCompatibility: ['marwen'],
}
