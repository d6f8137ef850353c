import { randomBytes } from 'node:crypto'
import { fail } from '../input/apiError'
import type { Clock } from '../market/clock'

const lifetime = 5 * 60_000

type Progress = 'pending' | 'scanned' | 'confirmed'

interface Scene {
  /** Known to the browser alone: whoever sees the code on its screen can't sign in by it. */
  secret: string
  progress: Progress
  /** Who scanned it; nobody else can confirm it. */
  user?: string
  expiresAt: number
}

/** The sign-ins that browsers wait for. They live in memory only. */
export interface Scenes {
  /** For a browser that asks for a code to show. */
  open(): { id: string; secret: string }
  scan(id: string, user: string): Progress
  /** May be repeated: an answer can get lost. */
  confirm(id: string, user: string): Progress
  /** How far the browser's own code has come; nothing once it is void. */
  look(secret: string): Pick<Scene, 'progress' | 'user'> | undefined
  /** Nobody signs in any more by what this user has confirmed. */
  forget(user: string): void
}

export function createScenes(clock: Clock): Scenes {
  const scenes = new Map<string, Scene>()

  function dropOld() {
    const now = clock.now().getTime()
    for (const [id, { expiresAt }] of scenes) if (expiresAt <= now) scenes.delete(id)
  }

  function requireScene(id: string, isAllowed: (scene: Scene) => boolean): Scene {
    dropOld()
    const scene = scenes.get(id)
    return scene && isAllowed(scene) ? scene : fail(400, '二维码已过期或已被使用')
  }

  return {
    open() {
      dropOld()
      const id = randomBytes(16).toString('base64url')
      const secret = randomBytes(32).toString('base64url')
      scenes.set(id, { secret, progress: 'pending', expiresAt: clock.now().getTime() + lifetime })
      return { id, secret }
    },
    scan(id, user) {
      const scene = requireScene(id, (found) => found.user === undefined || found.user === user)
      scene.user = user
      if (scene.progress === 'pending') scene.progress = 'scanned'
      return scene.progress
    },
    confirm: (id, user) => (requireScene(id, (found) => found.user === user).progress = 'confirmed'),
    look(secret) {
      dropOld()
      return [...scenes.values()].find((scene) => scene.secret === secret)
    },
    forget(user) {
      for (const [id, scene] of scenes) if (scene.user === user) scenes.delete(id)
    },
  }
}
