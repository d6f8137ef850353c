import { Hono, type MiddlewareHandler } from 'hono'
import { fail, readBody } from './context'

/**
 * The backend on a bad day, so that pages can be seen and tested while it is slow or unwilling.
 * Rules are text, parted by commas, each with the beginning of a path ("*" stands for one segment):
 *
 *   slow 2000 /assets/        answers after two seconds
 *   fail 503 /portfolios/     answers with that status and changes nothing
 *   drop /settings/           breaks the connection
 *
 * Without a path a rule holds for every call. They come from the environment variable BAD_DAYS or from
 * POST /local/bad-days with { "rules": "..." }; an empty text ends the bad days.
 */
export interface BadDays {
  misbehave: MiddlewareHandler
  routes: Hono
}

interface Rule {
  kind: 'slow' | 'fail' | 'drop'
  /** Milliseconds of a slow answer, status of a failed one. */
  value: number
  path: RegExp
}

const longestWait = 600_000

export function readBadDays(initial = ''): BadDays {
  let rules = parseRules(initial)
  const routes = new Hono().post('/local/bad-days', async (call) => {
    const { rules: text } = await readBody(call)
    if (typeof text !== 'string') fail(422, 'rules 必须是文本')
    rules = parseRules(text)
    return call.json({ rules: rules.length })
  })

  return {
    routes,
    async misbehave(call, next) {
      const path = call.req.path.replace(/^\/api\/v1/, '')
      const active = rules.filter((rule) => rule.path.test(path))
      const slow = active.find((rule) => rule.kind === 'slow')
      if (slow) await new Promise((resolve) => setTimeout(resolve, slow.value))
      if (active.some((rule) => rule.kind === 'drop')) return brokenAnswer()
      const failing = active.find((rule) => rule.kind === 'fail')
      if (failing) return call.json({ detail: '服务暂时不可用，请稍后重试' }, failing.value as 503)
      await next()
    },
  }
}

function parseRules(text: string): Rule[] {
  const lines = text.split(/[,\n]/).map((line) => line.trim())
  return lines.filter(Boolean).map(parseRule)
}

function parseRule(line: string): Rule {
  const [, kind, number, path = '/'] = /^(slow|fail|drop)(?:\s+(\d+))?(?:\s+(\/\S*))?$/.exec(line) ?? []
  const value = Number(number)
  const isSound =
    kind === 'drop'
      ? number === undefined
      : kind === 'slow'
        ? value <= longestWait
        : value >= 400 && value <= 599
  if (!kind || !isSound) {
    fail(422, `看不懂 "${line}"，写法如 "slow 2000 /assets/"、"fail 503 /portfolios/" 或 "drop /settings/"`)
  }
  return { kind: kind as Rule['kind'], value, path: pathPattern(path) }
}

function pathPattern(path: string): RegExp {
  const segments = path.split('*').map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'))
  return new RegExp(`^${segments.join('[^/]+')}`)
}

/** An answer whose body fails on the way, which every client sees as a lost connection. */
function brokenAnswer(): Response {
  // The server takes this code for a client that went away, and prints no stack.
  const reason = Object.assign(new Error('Dropped'), { code: 'ERR_STREAM_PREMATURE_CLOSE' })
  const body = new ReadableStream({ pull: (controller) => controller.error(reason) })
  return new Response(body, { headers: { 'Transfer-Encoding': 'chunked' } })
}
