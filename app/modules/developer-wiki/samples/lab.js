// Lists one module, `notes`, with its manifest and its folder.
window.__QUORVEL_MODULES__ = [
  {
    id: 'notes',
    manifestPath: './modules/notes/module.manifest.js',
    basePath: './modules/notes/',
  },
]
