import { onUncaughtError } from '@/platform/appLifecycle'
import { phoneHost } from '@/platform/host'
import { observeHttp } from '@/platform/http'
import { topPage } from '@/platform/pages'
import { screenSize } from '@/platform/window'
import { getCachedAppVersion } from './appVersion'
import { getDeviceHeaders } from './device'
import { asText, summarizeCall, summarizeUncaught } from './errorSummary'
import {
  flushPagePerf,
  initPagePerf,
  recordPagePerfApi,
  startPagePerf,
  type PagePerfConfig,
} from './pagePerf'
import { storage } from './storage'
import { isTelemetryAddress, postTelemetry, telemetryHeaders } from './telemetryPost'

export interface AnalyticsConfig {
  /** If false, no events are queued, sent or measured. */
  enabled: boolean
  /** Percentage of app starts that collect events. */
  sampleRate: number
  /** Queue length at which all events are sent. */
  batchSize: number
  /** Seconds between regular sends. */
  flushInterval: number
  maxRetries: number
  queueLimit: number
  saveThrottleMs: number
  debug: boolean
  perf?: Partial<PagePerfConfig>
}

type Properties = Record<string, unknown>

export interface AnalyticsEvent {
  event_type: 'page_view' | 'custom' | 'error'
  event_name: string
  page_path: string
  properties: Properties
  session_id: string | null
  timestamp: number
}

interface Batch {
  events: AnalyticsEvent[]
  body: Record<string, unknown>
  headers: Record<string, string>
  /** The event is sent at once and on its own. If that fails, it is dropped, not queued again. */
  immediate: boolean
  epoch: number
}

const defaults: AnalyticsConfig = {
  enabled: true,
  sampleRate: 100,
  batchSize: 10,
  flushInterval: 30,
  maxRetries: 3,
  queueLimit: 200,
  saveThrottleMs: 500,
  debug: false,
}

/** How many events are kept if the device's storage is full. */
const minQueueLength = 50
const firstRetryMs = 1000

/**
 * Reports to the backend which pages and features are used, and errors. Amounts are sent as ranges, URLs without
 * their query. It shows nothing, delays nothing, and ignores its own errors.
 */
export class Analytics {
  config: AnalyticsConfig = defaults
  sessionId: string | null = null
  userId: string | null = null
  eventQueue: AnalyticsEvent[] = []
  /** Events dropped because the queue was full, since it was last cleared. */
  droppedCount = 0
  appVersion = '1.0.0'
  appBuild = 0
  initialized = false

  /** Incremented when the queue is cleared, so that failed batches from before aren't queued again. */
  private _queueEpoch = 0
  private saveTimer: ReturnType<typeof setTimeout> | undefined

  /** Runs once per app start. */
  init(options: Partial<AnalyticsConfig> = {}): void {
    if (this.initialized) return
    this.config = { ...defaults, ...options }
    if (Math.random() * 100 > this.config.sampleRate) {
      this.config.enabled = false
      this.log('采样率跳过，埋点已禁用')
      return
    }
    this.readVersion()
    this.restoreQueue()
    this.startSession()
    if (this.config.enabled) {
      setInterval(() => this.flush(), this.config.flushInterval * 1000)
      this.captureErrors()
    }
    initPagePerf({
      getContext: () => this.context(),
      config: this.config.enabled ? this.config.perf : { enabled: false },
    })
    this.initialized = true
    this.log('Analytics SDK 初始化完成')
  }

  identify(userId: string): void {
    this.userId = userId
    this.guarded(() => storage.set('analytics_user_id', userId))
  }

  trackPageView(pagePath: string, properties: Properties = {}): void {
    if (!this.config.enabled) return
    startPagePerf(pagePath)
    const name = pageEventName(pagePath)
    this._pushEvent(this.event('page_view', name, { ...properties, enter_time: Date.now() }, pagePath))
  }

  /** Only for diagnostics: the time on a page isn't sent. */
  updatePageDuration(seconds: number): void {
    if (this.config.enabled) this.log('页面停留', seconds, 's')
  }

  track(name: string, properties: Properties = {}, options: { immediate?: boolean } = {}): void {
    if (!this.config.enabled) return
    const event = this.event('custom', name, properties)
    if (options.immediate) void this._sendBatch(this.batch([event], true))
    else this._pushEvent(event)
  }

  trackError(type: string, details: Properties = {}): void {
    if (!this.config.enabled || isExpectedError(type, details)) return
    this._pushEvent(this.event('error', 'app_error', { error_type: type, ...details }))
  }

  trackBusinessError(operation: string, error: unknown): void {
    const { code } = Object(error) as { code?: unknown }
    this.trackError('business_error', {
      operation,
      error_code: code ?? '',
      error_message: asText(error),
    })
  }

  sessionStart(): Promise<void> {
    return this.post('/analytics/session/start', { ...this.context(), timestamp: Date.now() })
  }

  async sessionEnd(durationMs: number, pageCount: number): Promise<void> {
    if (!this.config.enabled) return
    this.flush()
    flushPagePerf()
    await this.post('/analytics/session/end', {
      session_id: this.sessionId,
      duration: Math.floor(durationMs / 1000),
      page_count: pageCount,
      timestamp: Date.now(),
    })
  }

  flush(): void {
    void this.sendQueue()
  }

  /** Sends all queued events, and waits up to `waitMs` for the first attempt. */
  async flushNow(waitMs = 800): Promise<void> {
    const firstAttempt = this.sendQueue()
    if (!firstAttempt) return
    await Promise.race([firstAttempt, new Promise((resolve) => setTimeout(resolve, waitMs))])
  }

  /** Called at sign-out, so that no events of this user are sent under the next one. */
  clearQueue(): void {
    this._queueEpoch++
    this.eventQueue = []
    this.droppedCount = 0
    this.saveQueue()
  }

  /** Called at app start, so that the first event contains the version. */
  private readVersion(): void {
    const { versionName, build } = getCachedAppVersion() ?? {}
    this.appVersion = versionName ?? '1.0.0'
    this.appBuild = build ?? 0
  }

  private startSession(): void {
    const sessionId = newSessionId()
    this.sessionId = sessionId
    this.guarded(() => {
      storage.set('analytics_session_id', sessionId)
      this.userId = storage.get('analytics_user_id') ?? null
    })
    if (this.config.enabled) void this.sessionStart()
  }

  private captureErrors(): void {
    onUncaughtError((failure) => {
      const { type, details } = summarizeUncaught(failure)
      this.trackError(type, details)
    })
    observeHttp((call) => {
      recordPagePerfApi(call.startedAt, call.startedAt + call.duration, call)
      if (isTelemetryAddress(call.url)) return
      const details = summarizeCall(call)
      if (details) this.trackError('api_error', details)
    })
  }

  private event(
    type: AnalyticsEvent['event_type'],
    name: string,
    properties: Properties,
    pagePath = topPage.value ? `/${topPage.value.route.path}` : '',
  ): AnalyticsEvent {
    return {
      event_type: type,
      event_name: name,
      page_path: pagePath,
      properties,
      session_id: this.sessionId,
      timestamp: Date.now(),
    }
  }

  private _pushEvent(event: AnalyticsEvent): void {
    this.eventQueue.push(event)
    this.dropOldest()
    this.saveTimer ??= setTimeout(() => this.saveQueue(), this.config.saveThrottleMs)
    if (this.eventQueue.length >= this.config.batchSize) this.flush()
  }

  private dropOldest(): void {
    const excess = this.eventQueue.length - this.config.queueLimit
    if (excess <= 0) return
    this.eventQueue.splice(0, excess)
    this.droppedCount += excess
    this.log('队列超限，丢弃最旧事件:', excess)
  }

  private sendQueue(): Promise<void> | undefined {
    if (!this.config.enabled || this.eventQueue.length === 0) return undefined
    const batch = this.batch(this.eventQueue, false)
    this.eventQueue = []
    this.saveQueue()
    return this._sendBatch(batch)
  }

  private batch(events: AnalyticsEvent[], immediate: boolean): Batch {
    return {
      events,
      body: { events, ...this.context() },
      headers: headers(),
      immediate,
      epoch: this._queueEpoch,
    }
  }

  /** Resolves after the first attempt; retries run in the background. */
  private async _sendBatch(batch: Batch, attempt = 0): Promise<void> {
    try {
      await postTelemetry('/analytics/events/batch', batch.body, batch.headers)
    } catch (error) {
      if (attempt < this.config.maxRetries)
        setTimeout(() => void this._sendBatch(batch, attempt + 1), firstRetryMs * 2 ** attempt)
      else if (batch.immediate) this.log('关键事件上报失败，已丢弃:', error)
      else this._requeue(batch)
    }
  }

  private _requeue(batch: Batch): void {
    if (batch.epoch !== this._queueEpoch) {
      this.log('队列已清空，丢弃过期批次:', batch.events.length)
      return
    }
    this.eventQueue = [...batch.events, ...this.eventQueue]
    this.dropOldest()
    this.saveQueue()
  }

  private saveQueue(): void {
    clearTimeout(this.saveTimer)
    this.saveTimer = undefined
    const save = () => storage.set('analytics_event_queue', this.eventQueue)
    if (this.guarded(save) || this.eventQueue.length <= minQueueLength) return
    this.eventQueue = this.eventQueue.slice(-minQueueLength)
    this.guarded(save)
  }

  private restoreQueue(): void {
    const restored = this.guarded(() => {
      const stored = storage.get('analytics_event_queue')
      if (Array.isArray(stored)) this.eventQueue = stored as AnalyticsEvent[]
    })
    if (!restored) this.eventQueue = []
  }

  private async post(path: Parameters<typeof postTelemetry>[0], body: Properties): Promise<void> {
    if (!this.config.enabled) return
    try {
      await postTelemetry(path, body, headers())
    } catch (error) {
      this.log('上报失败:', path, error)
    }
  }

  private context(): Properties {
    return {
      session_id: this.sessionId,
      platform: platformName(),
      app_version: this.appVersion,
      app_build: this.appBuild,
      device_info: deviceInfo(),
    }
  }

  private guarded(work: () => void): boolean {
    try {
      work()
      return true
    } catch (error) {
      this.log('本地存储失败:', error)
      return false
    }
  }

  private log(...message: unknown[]): void {
    if (this.config.debug) console.log('[Analytics]', ...message)
  }
}

function headers(): Record<string, string> {
  return { ...telemetryHeaders(), ...getDeviceHeaders() }
}

/** E.g. "index_view" for "/pages/home/index". */
function pageEventName(pagePath: string): string {
  const parts = pagePath.split('/')
  const name = parts.at(-1) || parts.at(-2)
  return name ? `${name}_view` : 'unknown_page'
}

/** Expired tokens and errors of telemetry itself aren't reported. */
function isExpectedError(type: string, { error_code: code, url }: Properties): boolean {
  return type === 'api_error' && (code === 401 || (typeof url === 'string' && isTelemetryAddress(url)))
}

function newSessionId(): string {
  return Date.now().toString(36) + Math.random().toString(36).slice(2, 11)
}

function platformName(): string {
  const { platform } = phoneHost().systemInfo()
  return platform === 'ios' || platform === 'android' ? platform : 'app'
}

function deviceInfo(): Properties {
  const { brand = '', model = '', system } = phoneHost().systemInfo()
  const { width, height } = screenSize()
  return { brand, model, system, screen_width: width, screen_height: height, device_type: 'unknown' }
}

export const analytics = new Analytics()
