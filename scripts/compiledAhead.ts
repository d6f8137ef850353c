import type { Plugin } from 'vite'

const hint = '//# allFunctionsCalledOnLoad\n'

/**
 * Marks the pages' scripts so that Chrome compiles them while it loads them: the first tap on a page is then faster.
 * Not the first script, as it would delay the start, and not libraries, most of which isn't used.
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
