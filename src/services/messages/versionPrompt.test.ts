import { expect, test } from 'vitest'
import { decideVersionPrompt, normalizeVersionInfo } from './versionPrompt'

const version = (build: number, notes = {}) => ({ version_name: `1.${build}`, build, ...notes })
const current = { localBuild: 130, latestVersion: version(130, { changelog: '更快了' }), hasUpdate: false }
const newer = { localBuild: 120, latestVersion: version(130), hasUpdate: true }

test.each([
  ['not-app', { ...newer, isApp: false }, 'none', {}],
  ['not-logged-in', { ...newer, isLoggedIn: false }, 'none', {}],
  ['no-latest', { ...newer, latestVersion: null }, 'none', {}],
  [
    'update-legacy-backend',
    { ...newer, latestVersion: null, pendingVersion: version(125), updateLevel: 'important' },
    'update',
    { dialog: true, cacheForBanner: true },
  ],
  ['no-local-build', { ...current, localBuild: 0 }, 'none', {}],
  ['update-no-local-build', { ...newer, localBuild: 'x' }, 'update', { dialog: false, writeSeen: null }],
  [
    'update',
    { ...newer, updateLevel: 'important' },
    'update',
    { dialog: true, level: 'important', writeSeen: 120 },
  ],
  ['update', { ...newer, seenBuild: 110 }, 'update', { dialog: false, level: 'normal', writeSeen: null }],
  ['dismissed', { ...newer, dismissedBuild: 130 }, 'none', { cacheForBanner: true, writeSeen: 120 }],
  ['local-ahead', { ...current, localBuild: 131 }, 'none', { writeSeen: 130 }],
  ['first-run', current, 'none', { writeSeen: 130 }],
  ['acked', { ...current, seenBuild: 130 }, 'none', { writeSeen: null }],
  [
    'upgraded',
    { ...current, seenBuild: 125 },
    'upgraded',
    { dialog: true, writeSeen: null, writeSeenOnDialogSuccess: 130 },
  ],
  [
    'no-content',
    { ...current, seenBuild: 125, latestVersion: version(130, { changelog: ' ' }) },
    'none',
    { dialog: false, writeSeen: 130 },
  ],
])('%s', (reason, question, mode, details) => {
  expect(decideVersionPrompt(question)).toMatchObject({ reason, mode, ...details })
})

test('ignores a version without a build number', () => {
  expect([null, 'x', {}, { build: 0 }, { build: 'x' }].map(normalizeVersionInfo)).toEqual(Array(5).fill(null))
  expect(normalizeVersionInfo({ build: '12', title: 'a', changelog: 3 })).toEqual({
    version_name: '',
    build: 12,
    title: 'a',
    changelog: '',
    detail_url: '',
    store_url: '',
    store_backup_url: '',
  })
})
