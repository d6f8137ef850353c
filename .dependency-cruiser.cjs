/** Calls go one way: pages -> components, composables -> services -> stores, utils -> platform -> records. */
const rooms = [
  ['^src/(pages|subpages)/'],
  ['^src/(components|composables|mixins)/'],
  ['^src/services/'],
  ['^src/(stores|utils)/'],
  ['^src/platform/'],
  ['^src/records/'],
].flat()

const upward = rooms.slice(1).map((room, index) => ({
  name: `no-upward-call-from-${room.replace(/[^a-z]+/g, '-').replace(/^-src-|-$/g, '')}`,
  severity: 'error',
  from: { path: room, pathNot: '\\.test\\.ts$' },
  to: { path: rooms.slice(0, index + 1) },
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
      // What a record is stands apart from what works with it, so that types need no circle either.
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
      name: 'backend-shares-only-records',
      severity: 'error',
      from: { path: '^backend/' },
      to: { path: '^src/', pathNot: '^src/records/' },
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
