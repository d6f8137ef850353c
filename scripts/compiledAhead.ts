import type { Plugin } from 'vite'

const hint = '//# allFunctionsCalledOnLoad\n'

/**
 * Has Chrome compile the pages as they are fetched, so that the first tap on one needn't wait for its functions. Not the
 * first script, whose start would wait for all of them, and no libraries, which bring more than is called.
 */
export const compiledAhead = (): Plugin => ({
  name: 'compiled-ahead',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, files) {
      for (const file of Object.values(files)) {
        if (file.type !== 'chunk' || file.isEntry) continue
        if (!file.moduleIds.some((id) => id.includes('node_modules'))) file.code = hint + file.code
      }
    },
  },
})
