import type { Plugin } from 'vite'

const appScript = /<script type="module" crossorigin src=("[^"]+")><\/script>/

/**
 * A browser runs the app's script before it paints what stands on the page. The built page only fetches it ahead;
 * `public/start.js` runs it, once the picture of the last time is on screen.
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
