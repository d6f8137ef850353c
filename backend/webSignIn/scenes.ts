import { randomBytes } from 'node:crypto'
import { fail } from '../input/apiError'
import type { Clock } from '../market/clock'

const lifetime = 5 * 60_000

type Progress = 'pending' | 'scanned' | 'confirmed'

interface Scene {
  /**
   * Only known to the browser. The code on the screen contains another id, so that nobody who sees it can sign in.
   */
  secret: string
  progress: Progress
  /** The user who scanned the code. Nobody else can confirm it. */
  user?: string
  expiresAt: number
}

/** Pending sign-ins of browsers, in memory only. */
export interface Scenes {
  /** Starts a sign-in and returns the id for the code on the screen. */
  open(): { id: string; secret: string }
  scan(id: string, user: string): Progress
  /** Can be called again if the response was lost. */
  confirm(id: string, user: string): Progress
  /** The state of a browser's sign-in; undefined if it has expired. */
  progressOf(secret: string): Pick<Scene, 'progress' | 'user'> | undefined
  /** Cancels the sign-ins that a user has scanned or confirmed. */
  cancelFor(user: string): void
}

export function createScenes(clock: Clock): Scenes {
  const scenes = new Map<string, Scene>()

  function removeExpired() {
    const now = clock.now().getTime()
    for (const [id, { expiresAt }] of scenes) if (expiresAt <= now) scenes.delete(id)
  }

  function requireScene(id: string, isAllowed: (scene: Scene) => boolean): Scene {
    removeExpired()
    const scene = scenes.get(id)
    return scene && isAllowed(scene) ? scene : fail(400, '二维码已过期或已被使用')
  }

  return {
    open() {
      removeExpired()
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
    confirm: (id, user) => (requireScene(id, (scene) => scene.user === user).progress = 'confirmed'),
    progressOf(secret) {
      removeExpired()
      return [...scenes.values()].find((scene) => scene.secret === secret)
    },
    cancelFor(user) {
      for (const [id, scene] of scenes) if (scene.user === user) scenes.delete(id)
    },
  }
}
