import type { AppVersionRecord, VersionDraft, VersionPlatform } from '@/api/operator'
import type { InstalledVersion } from '@/utils/appVersion'
import { readNumber } from '@/utils/numberInput'

const platformLabels: Record<string, string> = {
  ios: 'iOS',
  android: 'Android',
  harmony: 'HarmonyOS',
  all: '全平台',
}
export const platformLabel = (platform: string) => platformLabels[platform] ?? platform

/** The app stores to which a version can be limited. */
const channelLabels: Record<string, string> = {
  huawei: '华为',
  xiaomi: '小米',
  oppo: 'OPPO',
  vivo: 'vivo',
  honor: '荣耀',
  tencent: '应用宝',
  google_play: 'Google Play',
}

/** Unknown stores are included if selected, so that they can be deselected. */
export const channelChoices = (chosen: string[]): { value: string; label: string }[] =>
  [...new Set([...Object.keys(channelLabels), ...chosen])].map((value) => ({
    value,
    label: channelLabels[value] ?? value,
  }))

export function channelsText(channels: unknown): string {
  if (typeof channels === 'string' && channels) return channels
  return Array.isArray(channels) && channels.length ? channels.join(', ') : '全部'
}

export const levelLabel = ({ update_level }: Pick<VersionDraft, 'update_level'>) =>
  update_level === 'important' ? 'important' : 'normal'

/** The form for a version; numbers are texts as typed. */
export interface VersionForm {
  platform: VersionPlatform | ''
  versionName: string
  build: string
  level: VersionDraft['update_level']
  channels: string[]
  title: string
  changelog: string
  detailUrl: string
  enabled: boolean
}

export const emptyVersion = (): VersionForm => ({
  platform: '',
  versionName: '',
  build: '',
  level: 'normal',
  channels: [],
  title: '',
  changelog: '',
  detailUrl: '',
  enabled: false,
})

/** Reads the version that the list has passed on; undefined if it is invalid. */
export function readHandedVersion(handed: unknown): AppVersionRecord | undefined {
  const parsed = typeof handed === 'string' ? parse(handed) : handed
  return typeof parsed === 'object' && parsed !== null && 'id' in parsed
    ? (parsed as AppVersionRecord)
    : undefined
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    console.error('解析版本数据失败', error)
    return undefined
  }
}

export function versionForm(version: AppVersionRecord): VersionForm {
  const channels: unknown = typeof version.channels === 'string' ? parse(version.channels) : version.channels
  return {
    platform: version.platform || '',
    versionName: version.version_name || '',
    build: version.build ? String(version.build) : '',
    level: levelLabel(version),
    channels: Array.isArray(channels) ? channels.map(String) : [],
    title: version.title || '',
    changelog: version.changelog || '',
    detailUrl: version.detail_url || '',
    enabled: Boolean(version.enabled),
  }
}

type Problem = { field: keyof VersionForm; text: string }

export function versionProblem(form: VersionForm): Problem | undefined {
  if (!form.platform) return { field: 'platform', text: '请选择平台' }
  if (!form.versionName.trim()) return { field: 'versionName', text: '请输入版本名称' }
  const build = readNumber(form.build)
  if (build === undefined) return { field: 'build', text: '请输入构建号' }
  if (build < 1 || !Number.isInteger(build)) return { field: 'build', text: '构建号须为正整数' }
  if (!form.changelog) return { field: 'changelog', text: '请输入更新内容' }
  const url = form.detailUrl.trim()
  if (url && !/^https?:\/\/\S+$/i.test(url)) return { field: 'detailUrl', text: '链接格式不正确' }
  return undefined
}

/** The request to send. The form must be valid. */
export const versionDraft = (form: VersionForm): VersionDraft => ({
  platform: form.platform as VersionPlatform,
  version_name: form.versionName.trim(),
  build: readNumber(form.build)!,
  update_level: form.level,
  title: form.title.trim() || null,
  changelog: form.changelog,
  detail_url: form.detailUrl.trim() || null,
  channels: form.channels.length ? form.channels : null,
  enabled: form.enabled,
})

/** The changes of the fields that identify a version, for a confirmation. */
export function identityChanges(before: VersionDraft, after: VersionDraft): string[] {
  const facts: [string, (version: VersionDraft) => string][] = [
    ['平台', ({ platform }) => platformLabel(platform)],
    ['版本名称', ({ version_name }) => version_name.trim()],
    ['构建号', ({ build }) => String(build)],
  ]
  return facts
    .filter(([, fact]) => fact(before) !== fact(after))
    .map(([name, fact]) => `${name}：${fact(before)} → ${fact(after)}`)
}

/** Fills in the version installed on this phone, with a message about missing details. */
export function fillFromPhone({ platform, versionName, build }: InstalledVersion, channel: string) {
  const missing = (versionName ? '' : '（无版本号）') + (build > 0 ? '' : '（无构建号）')
  return {
    filled: {
      ...(platform !== 'h5' && { platform }),
      versionName,
      build: build > 0 ? String(build) : '',
      ...(channel && { channels: [channel] }),
    },
    message: missing ? `仅获取到部分信息${missing}` : '已填充当前设备信息',
  }
}
