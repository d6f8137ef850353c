import { getRequestListener } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { build } from 'vite'

/** Builds the page in the folder `name` like the app and serves it. `answer` is the response to its API request. */
export async function servePage(name: string, answer = '') {
  const folder = `.cache/${name}`
  await build({
    configFile: 'vite.config.ts',
    root: `scripts/bench/${name}`,
    logLevel: 'warn',
    build: { outDir: resolve(folder), emptyOutDir: true },
  })
  const files = new Hono()
  files.get('/answer', (call) => call.body(answer, 200, { 'Content-Type': 'application/json' }))
  files.use(compress(), serveStatic({ root: folder }))
  const server = createServer(getRequestListener(files.fetch))
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, server }
}
