import { Hono } from 'hono'
import type { VersionCheckResult, VersionInfo } from '../../src/records/messages'
import { fail, type Context } from '../context'

const site = 'https://velmora.example'

const release = (build: number, version_name: string, title: string, changelog: string): VersionInfo => ({
  version_name,
  build,
  title,
  changelog,
  detail_url: `${site}/releases/${version_name}`,
  store_url: `${site}/download`,
  store_backup_url: site,
})

/** Newest first. An installed build below the first is offered an update. */
const releases = [
  release(100, '1.0.0', 'Velmora 1.0', '持仓、交易与收益记在同一本账里\n首页一眼看清总资产和当日盈亏'),
  release(90, '0.9.0', 'Velmora 0.9', '支持多币种资产\n支持深色模式'),
]

export function versions(_context: Context): Hono {
  return new Hono().get('/versions/check', (call) => {
    const asked = call.req.query('build') ?? ''
    if (!/^\d{1,9}$/.test(asked)) fail(422, '版本号无效')
    const build = Number(asked)
    const newest = releases[0]!
    const hasUpdate = build < newest.build
    const answer: VersionCheckResult = {
      has_update: hasUpdate,
      version_info: hasUpdate ? newest : null,
      latest_version_info: newest,
      update_level: 'normal',
      current_version_info: releases.find((known) => known.build === build) ?? null,
    }
    return call.json(answer)
  })
}
