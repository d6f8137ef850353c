import { expect, test } from 'vitest'
import { readSceneId } from './webSignIn'

test.each([
  ['https://velmora.example/web/scan-login?scene_id=a_B-9', 'a_B-9'],
  ['http://APP.Velmora.example:8080/web/scan-login?scene_id=a1&from=b#c', 'a1'],
  ['https://velmora.example/web/scan-login?scene_id=', undefined],
  ['https://velmora.example/web/scan-login?from=b&scene_id=a1', undefined],
  ['https://velmora.example/web/scan-login/more?scene_id=a1', undefined],
  ['https://notvelmora.example/web/scan-login?scene_id=a1', undefined],
  ['https://velmora.example@evil.example/web/scan-login?scene_id=a1', undefined],
  ['https://evil.example/?https://velmora.example/web/scan-login?scene_id=a1', undefined],
  ['ftp://velmora.example/web/scan-login?scene_id=a1', undefined],
  ['WIFI:S:home;T:WPA;P:secret;;', undefined],
])('reads "%s" as %s', (text, scene) => {
  expect(readSceneId(text, 'https://velmora.example/app')).toBe(scene)
})
