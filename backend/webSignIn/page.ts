import { Hono } from 'hono'
import { readFileSync } from 'node:fs'
import encodeQR from 'qr'
import { signIn } from '../accounts/users'
import type { Context } from '../context'
import { parseBody } from '../input/body'

const file = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')

const contentPolicy =
  "default-src 'none'; script-src 'self'; style-src 'unsafe-inline'; img-src 'self' data:; connect-src 'self'; " +
  "base-uri 'none'; form-action 'none'; frame-ancestors 'self'"

/** The sign-in page of the web version: it shows a code, and signs in the user who confirms it on their phone. */
export function webSignInPage({ scenes, accountOf }: Context): Hono {
  return new Hono()
    .get('/', (call) => {
      call.header('Content-Security-Policy', contentPolicy)
      call.header('Referrer-Policy', 'no-referrer')
      return call.html(file('./screen.html'))
    })
    .get('/screen.js', (call) => call.body(file('./screen.js'), 200, { 'Content-Type': 'text/javascript' }))
    .post('/code', (call) => {
      const { id, secret } = scenes.open()
      const address = `${new URL(call.req.url).origin}/web/scan-login?scene_id=${id}`
      return call.json({ secret, picture: encodeQR(address, 'svg', { border: 4 }) })
    })
    .post('/progress', async (call) => {
      const { secret } = parseBody(await call.req.text())
      const scene = typeof secret === 'string' ? scenes.progressOf(secret) : undefined
      if (scene?.progress !== 'confirmed' || !scene.user)
        return call.json({ progress: scene?.progress ?? 'expired' })
      return call.json({ progress: 'confirmed', ...signIn(accountOf(scene.user), false) })
    })
}
