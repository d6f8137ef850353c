import { watch } from 'vue'
import { phoneHost } from '@/platform/host'
import { beforeNavigation, topPage } from '@/platform/pages'
import { isTelemetryAddress, postTelemetry } from './telemetryPost'

/** Measures how soon each page appeared, and how long its first requests took. */

export interface PagePerfConfig {
  enabled: boolean
  /** Percentage of app starts that measure. */
  sampleRate: number
  /** Requests that start within this time after a page appeared belong to it. */
  windowMs: number
  minReportDelayMs: number
  batchSize: number
  /** Seconds between uploads. */
  flushInterval: number
  maxQueueSize: number
  maxPerSession: number
  slowApiMs: number
  /** A page that is shown again within this time isn't measured. */
  samePageSuppressMs: number
}

const defaults: PagePerfConfig = {
  enabled: true,
  sampleRate: 100,
  windowMs: 3000,
  minReportDelayMs: 300,
  batchSize: 5,
  flushInterval: 30,
  maxQueueSize: 100,
  maxPerSession: 300,
  slowApiMs: 1000,
  samePageSuppressMs: 60_000,
}

/** A navigation longer ago isn't the reason why the page appeared. */
const maxNavigationMs = 10_000

interface Measurement {
  showTs: number
  navMs: number | null
  firstFrameMs: number | null
  apiList: { start: number; end: number }[]
}

interface OpenRecord extends Measurement {
  pagePath: string
  timer: ReturnType<typeof setTimeout>
}

interface PagePerfRecord {
  page_path: string
  nav_ms: number | null
  first_frame_ms: number | null
  api_ms: number | null
  api_count: number
  api_slow_count: number
  net_type: string
  timestamp: number
}

type Context = () => Record<string, unknown>

let config = defaults
let getContext: Context | undefined
let started = false
let networkType = 'unknown'
let queue: PagePerfRecord[] = []
let queuedInRun = 0
let lastShow = { path: '', time: 0 }
let lastNavigationTime = 0
/** The page that appeared last, until it calls `startPagePerf`. Its requests before that call are recorded here. */
let latest: Measurement | undefined
let open: OpenRecord | undefined

export function initPagePerf(options: { getContext: Context; config?: Partial<PagePerfConfig> }): void {
  if (started) return
  started = true
  getContext = options.getContext
  config = { ...defaults, ...options.config }
  if (Math.random() * 100 > config.sampleRate) config.enabled = false
  if (!config.enabled) return
  try {
    networkType = phoneHost().networkType() || 'unknown'
  } catch {
    networkType = 'unknown'
  }
  beforeNavigation(() => (lastNavigationTime = Date.now()))
  setInterval(flushPagePerf, config.flushInterval * 1000)
  watch(
    () => (topPage.value?.lifecycle.visible.value ? topPage.value : undefined),
    (page) => (latest = page && startMeasurement()),
    { immediate: true, flush: 'sync' },
  )
}

function startMeasurement(): Measurement {
  const now = Date.now()
  const sinceNavigation = now - lastNavigationTime
  const cameByNavigation =
    lastNavigationTime > 0 && sinceNavigation >= 0 && sinceNavigation <= maxNavigationMs
  lastNavigationTime = 0
  const measurement: Measurement = {
    showTs: now,
    navMs: cameByNavigation ? sinceNavigation : null,
    firstFrameMs: null,
    apiList: [],
  }
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      measurement.firstFrameMs = Date.now() - now
    }),
  )
  return measurement
}

/** Called by the page that appeared, with its path. The measurement starts when it appeared, not with this call. */
export function startPagePerf(pagePath: string): void {
  if (!started || !config.enabled || !pagePath) return
  const now = Date.now()
  const isSamePage = pagePath === lastShow.path && now - lastShow.time < config.samePageSuppressMs
  const arrived = latest
  latest = undefined
  lastShow = { path: pagePath, time: now }
  if (isSamePage) return
  reportPagePerf()

  const page = arrived ?? startMeasurement()
  const end = page.showTs + Math.max(config.minReportDelayMs, config.windowMs)
  const record: OpenRecord = Object.assign(page, {
    pagePath,
    timer: setTimeout(() => open === record && reportPagePerf(), end - now),
  })
  open = record
}

/** Called when a request has ended, with or without a response. */
export function recordPagePerfApi(
  start: number,
  end: number,
  call: { url: string; isPrefetch?: boolean },
): void {
  if (!started || !config.enabled || call.isPrefetch || isTelemetryAddress(call.url)) return
  const page = [latest, open].find((visit) => visit && start >= visit.showTs)
  if (page && start - page.showTs <= config.windowMs) page.apiList.push({ start, end })
}

/** Ends the measurement of the last page. */
export function reportPagePerf(): void {
  const record = open
  if (!record) return
  open = undefined
  clearTimeout(record.timer)
  if (queuedInRun >= config.maxPerSession) return
  queuedInRun++
  queue.push(summarize(record))
  queue = queue.slice(-config.maxQueueSize)
  if (queue.length >= config.batchSize) flushPagePerf()
}

function summarize({ pagePath, showTs, navMs, firstFrameMs, apiList }: OpenRecord): PagePerfRecord {
  const firstStart = Math.min(...apiList.map((call) => call.start))
  const lastEnd = Math.max(...apiList.map((call) => call.end))
  return {
    page_path: pagePath,
    nav_ms: navMs,
    first_frame_ms: firstFrameMs,
    api_ms: apiList.length > 0 ? Math.max(0, lastEnd - firstStart) : null,
    api_count: apiList.length,
    api_slow_count: apiList.filter((call) => call.end - call.start > config.slowApiMs).length,
    net_type: networkType,
    timestamp: showTs,
  }
}

/** Uploads the queued measurements. If that fails, they are lost. */
export function flushPagePerf(): void {
  if (!config.enabled || queue.length === 0 || !getContext) return
  const events = queue
  queue = []
  postTelemetry('/analytics/perf/batch', { events, ...getContext() }).catch(() => {})
}
