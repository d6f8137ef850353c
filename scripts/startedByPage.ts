import type { Plugin } from 'vite'

const appScript = /<script type="module" crossorigin src=("[^"]+")><\/script>/

/**
 * Browsers run the app's script before they paint the static page. In the build, the page therefore only preloads the
 * script, and `public/start.js` runs it after the start screen is painted.
 */
export const startedByPage = (): Plugin => ({
  name: 'started-by-page',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (page) =>
      page.includes('src="/start.js"')
        ? page.replace(appScript, '<link id="app-script" rel="modulepreload" crossorigin href=$1>')
        : page,
  },
})
