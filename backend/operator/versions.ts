import type { UpdateLevel, VersionCheckResult, VersionInfo } from '../../src/api/messages'
import {
  versionPlatforms,
  type AppVersionRecord,
  type VersionDraft,
  type VersionPlatform,
} from '../../src/api/operator'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import { oneOf, readInteger, readText, type Body } from '../input/body'
import { serviceOf } from './service'

const site = 'https://velmora.example'

/** The app versions in a new data file. */
const firstVersions: VersionDraft[] = [
  sampleVersion(90, '0.9.0', '支持多币种资产\n支持深色模式'),
  sampleVersion(100, '1.0.0', '持仓、交易与收益记在同一本账里\n首页一眼看清总资产和当日盈亏'),
]

function sampleVersion(build: number, version_name: string, changelog: string): VersionDraft {
  const title = `Velmora ${version_name.slice(0, 3)}`
  const reach = { platform: 'all', channels: null, update_level: 'normal', enabled: true } as const
  return { ...reach, build, version_name, title, changelog, detail_url: null }
}

/** Runs once per data file, so that versions deleted by operators don't come back. */
export function publishFirstVersions(context: Context): void {
  const service = serviceOf(context)
  if (service.setting('has_versions')) return
  service.put('settings', 'has_versions', { key: 'has_versions', value: true })
  for (const version of firstVersions) save(context, service.newId(), version)
}

/** Newest first. */
export const versionsOf = (context: Context): AppVersionRecord[] =>
  serviceOf(context).list('versions').reverse()

const requireVersion = (context: Context, id: string): AppVersionRecord =>
  serviceOf(context).get('versions', id) ?? fail(404, '版本不存在，可能已被删除')

const isForPlatform = (version: VersionDraft, platform?: string) =>
  version.platform === 'all' || version.platform === platform

export function maxBuild(context: Context, platform: VersionPlatform, except?: string): number | null {
  const others = versionsOf(context).filter(
    (version) => version.id !== except && (platform === 'all' || isForPlatform(version, platform)),
  )
  return others.length ? Math.max(...others.map(({ build }) => build)) : null
}

export function addVersion(context: Context, body: Body): { id: string } {
  const id = serviceOf(context).newId()
  saveDraft(context, id, body)
  return { id }
}

export function changeVersion(context: Context, id: string, body: Body): void {
  requireVersion(context, id)
  saveDraft(context, id, body)
}

export function switchVersion(context: Context, id: string, enabled: boolean): void {
  save(context, id, { ...requireVersion(context, id), enabled })
}

export function deleteVersion(context: Context, id: string): void {
  requireVersion(context, id)
  serviceOf(context).remove('versions', id)
}

function saveDraft(context: Context, id: string, body: Body): void {
  const draft = readDraft(body)
  const isBuildTaken = versionsOf(context).some(
    ({ id: other, platform, build }) => other !== id && platform === draft.platform && build === draft.build,
  )
  if (isBuildTaken) fail(400, '这个平台已有相同构建号的版本')
  save(context, id, draft)
}

function save(context: Context, id: string, draft: VersionDraft): void {
  const service = serviceOf(context)
  const now = context.clock.now().toISOString()
  const create_time = service.get('versions', id)?.create_time ?? now
  service.put('versions', id, { ...draft, id, create_time, update_time: now })
}

function readDraft(body: Body): VersionDraft {
  const build = readInteger(body.build, '构建号', 1, 999_999_999) ?? fail(422, '请输入构建号')
  const version_name = readText(body.version_name, '版本名称', 50).trim()
  if (!version_name) fail(422, '请输入版本名称')
  const changelog = readText(body.changelog, '更新内容', 2000)
  if (!changelog) fail(422, '请输入更新内容')
  const detail_url = readText(body.detail_url, '版本详情链接', 500).trim()
  if (detail_url && !/^https?:\/\/\S+$/i.test(detail_url)) fail(422, '链接格式不正确')
  const { channels } = body
  const isList = Array.isArray(channels) && channels.every((one) => typeof one === 'string')
  if (channels && !isList) fail(422, '适用渠道格式有误')
  return {
    build,
    version_name,
    changelog,
    detail_url: detail_url || null,
    platform: oneOf(body.platform, versionPlatforms, '平台'),
    update_level: oneOf(body.update_level ?? 'normal', ['normal', 'important'], '更新级别'),
    title: readText(body.title, '标题', 200).trim() || null,
    channels: isList && channels.length ? (channels as string[]) : null,
    enabled: body.enabled === true,
  }
}

interface Installed {
  platform?: string
  build: number
  channel?: string
}

/** The update for an installed app, if there is one. */
export function checkInstalled(
  context: Context,
  { platform, build, channel }: Installed,
): VersionCheckResult {
  const isForChannel = ({ channels }: VersionDraft) => !channels || channels.includes(channel ?? '')
  const published = versionsOf(context)
    .filter((version) => version.enabled && isForPlatform(version, platform) && isForChannel(version))
    .sort((one, other) => other.build - one.build)
  const newer = published.filter((version) => version.build > build)
  const [newest] = published
  const installed = published.find((version) => version.build === build)
  // The update is important if any newer version is.
  const isImportant = newer.some(({ update_level }) => update_level === 'important')
  return {
    has_update: newer.length > 0,
    version_info: newer[0] ? versionInfo(newer[0]) : null,
    latest_version_info: newest ? versionInfo(newest) : null,
    update_level: (isImportant ? 'important' : 'normal') satisfies UpdateLevel,
    current_version_info: installed ? versionInfo(installed) : null,
  }
}

const versionInfo = ({ version_name, build, title, changelog, detail_url }: VersionDraft): VersionInfo => ({
  version_name,
  build,
  changelog,
  title: title ?? '',
  detail_url: detail_url ?? '',
  store_url: `${site}/download`,
  store_backup_url: site,
})
