import { Hono, type MiddlewareHandler } from 'hono'
import { fail } from '../input/apiError'
import { parseBody } from '../input/body'

/**
 * Simulates faults, to test pages with a slow or failing backend. Rules are separated by commas. Each contains the
 * start of a path ("*" is one segment, "$" the end):
 *
 *     slow 2000 /assets/        responds after 2 seconds
 *     fail 503 /portfolios/     responds with this status and changes nothing
 *     drop /settings/           breaks the connection and changes nothing
 *     lose /transactions/       executes the request, then breaks the connection
 *     lose 504 /transactions/$  executes the request, then responds with this status
 *
 * A rule without a path applies to all requests; "once" ("once lose /transactions/") limits it to one request. Set
 * the rules with the variable BAD_DAYS, or in tests with POST /local/bad-days and { "rules": "..." }; an empty text
 * removes them.
 */
export interface BadDays {
  simulateFaults: MiddlewareHandler
  routes: Hono
}

type Kind = 'slow' | 'fail' | 'drop' | 'lose'

interface Rule {
  kind: Kind
  isOnce: boolean
  /** The delay in milliseconds or the status code; undefined if the connection breaks. */
  value?: number
  path: RegExp
}

const maxWait = 600_000
const unavailable = { detail: '服务暂时不可用，请稍后重试' }

export function readBadDays(initial = ''): BadDays {
  let rules = parseRules(initial)
  const routes = new Hono().post('/local/bad-days', async (call) => {
    const { rules: text } = parseBody(await call.req.text())
    if (typeof text !== 'string') fail(422, 'rules 必须是文本')
    rules = parseRules(text)
    return call.json({ rules: rules.length })
  })

  /** The rule for this request. A "once" rule is removed. */
  function takeRule(kind: Kind, path: string): Rule | undefined {
    const matching = rules.find((rule) => rule.kind === kind && rule.path.test(path))
    if (matching?.isOnce) rules = rules.filter((rule) => rule !== matching)
    return matching
  }

  return {
    routes,
    async simulateFaults(call, next) {
      const path = call.req.path.replace(/^\/api\/v1/, '')
      const slow = takeRule('slow', path)
      const ending = takeRule('drop', path) ?? takeRule('fail', path) ?? takeRule('lose', path)
      if (slow) await new Promise((resolve) => setTimeout(resolve, slow.value))
      if (!ending || ending.kind === 'lose') await next()
      if (ending) call.res = ending.value ? call.json(unavailable, ending.value as 503) : brokenResponse()
    },
  }
}

function parseRules(text: string): Rule[] {
  const lines = text.split(/[,\n]/).map((line) => line.trim())
  return lines.filter(Boolean).map(parseRule)
}

function parseRule(line: string): Rule {
  const form = /^(once\s+)?(slow|fail|drop|lose)(?:\s+(\d+))?(?:\s+(\/\S*))?$/
  const [, once, kind, number, path = '/'] = form.exec(line) ?? []
  const value = number === undefined ? undefined : Number(number)
  const isStatus = value !== undefined && value >= 400 && value <= 599
  const isSound = {
    slow: value !== undefined && value <= maxWait,
    fail: isStatus,
    drop: value === undefined,
    lose: value === undefined || isStatus,
  }
  if (!kind || !isSound[kind as Kind]) {
    fail(
      422,
      `看不懂 "${line}"，写法如 "slow 2000 /assets/"、"fail 503 /portfolios/"、"drop /settings/" 或 "once lose /transactions/"`,
    )
  }
  return { kind: kind as Kind, isOnce: Boolean(once), value, path: pathPattern(path) }
}

function pathPattern(path: string): RegExp {
  const end = path.endsWith('$') ? '$' : ''
  const segments = path
    .slice(0, path.length - end.length)
    .split('*')
    .map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'))
  return new RegExp(`^${segments.join('[^/]+')}${end}`)
}

/** A response whose body breaks off. Clients report a lost connection. */
function brokenResponse(): Response {
  // With this code, the server assumes that the client disconnected, and logs no error.
  const reason = Object.assign(new Error('Dropped'), { code: 'ERR_STREAM_PREMATURE_CLOSE' })
  const body = new ReadableStream({ pull: (controller) => controller.error(reason) })
  return new Response(body, {
    headers: { 'Content-Type': 'application/json', 'Transfer-Encoding': 'chunked' },
  })
}
