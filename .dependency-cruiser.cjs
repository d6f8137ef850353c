/** Calls go one way: pages -> components, composables -> services -> stores, utils -> platform -> api. */
const layers = [
  ['^src/(pages|subpages)/'],
  ['^src/(components|composables|mixins)/'],
  ['^src/services/'],
  ['^src/(stores|utils)/'],
  ['^src/platform/'],
  ['^src/api/'],
].flat()

const upward = layers.slice(1).map((layer, index) => ({
  name: `no-upward-call-from-${layer.replace(/[^a-z]+/g, '-').replace(/^-src-|-$/g, '')}`,
  severity: 'error',
  from: { path: layer, pathNot: '\\.test\\.ts$' },
  to: { path: layers.slice(0, index + 1) },
}))

module.exports = {
  forbidden: [
    {
      name: 'no-circles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only'] } },
    },
    {
      // Also forbids circular imports of types: the types of records are in files of their own.
      name: 'no-circles-of-types-in-the-backend',
      severity: 'error',
      from: { path: '^backend/' },
      to: { circular: true },
    },
    {
      name: 'pages-never-import-pages',
      severity: 'error',
      from: { path: '^src/(pages|subpages)/(.+)/[^/]+$' },
      to: { path: '^src/(pages|subpages)/.+\\.vue$', pathNot: '^src/$1/$2/' },
    },
    {
      name: 'backend-shares-only-the-api',
      severity: 'error',
      from: { path: '^backend/' },
      to: { path: '^src/', pathNot: '^src/api/' },
    },
    ...upward,
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '\\.(css|svg|png)$' },
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.json' },
    enhancedResolveOptions: { exportsFields: ['exports'], conditionNames: ['import', 'default'] },
  },
}
