import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The legal documents are in a sandbox. There, Safari doesn't match their files with `'self'`, so the policy names
 * the origin.
 */
const contentPolicy = (origin: string) =>
  [
    "default-src 'self'",
    `script-src 'self' ${origin}`,
    `style-src 'self' ${origin} 'unsafe-inline'`,
    "img-src 'self' data: blob: https:",
    "font-src 'self' data:",
    "connect-src 'self' blob: data: https:",
    // Help pages and the service's documents open in a frame.
    'frame-src http: https:',
    "frame-ancestors 'self'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
  ].join('; ')

const forever = 'public, max-age=31536000, immutable'

/** Serves the built app: its files, and the start page for all other paths. */
export function serveApp(folder: string): Hono {
  const app = new Hono()
  app.use(async (call, next) => {
    await next()
    const isHashed = /^\/assets\/.+\./.test(call.req.path) && call.res.ok
    call.header('Cache-Control', isHashed ? forever : 'no-cache')
    call.header('X-Content-Type-Options', 'nosniff')
    if (!call.res.headers.get('Content-Type')?.startsWith('text/html')) return
    call.header('Content-Security-Policy', contentPolicy(new URL(call.req.url).origin))
    call.header('Referrer-Policy', 'no-referrer')
  })
  app.use(compress())
  app.get('*', serveStatic({ root: folder }))
  app.get('*', (call, next) => {
    if (call.req.path.includes('.')) return next()
    return call.html(readFileSync(join(folder, 'index.html'), 'utf8'))
  })
  return app
}
