import { createBackend, type BackendOptions } from '../backend/app'
import type { SignInResponse } from '../src/api/account'
import { httpRequest, setTransport } from '../src/platform/http'

export interface LocalBackend {
  /** Returns the token and profile of a user, as the sign-in page receives them. */
  signIn(identity?: string): Promise<SignInResponse>
  /** Handles one request, for tests that simulate a network. */
  respond(request: Request): Promise<Response>
  end(): void
}

const code = '123456'

/** Handles all of the app's requests with an empty backend in this process, until `end` is called. */
export function startLocalBackend(options: Partial<BackendOptions> = {}): LocalBackend {
  const backend = createBackend({ file: ':memory:', loginCode: code, isTest: true, ...options })
  const respond = (request: Request) => Promise.race([backend.fetch(request), givenUp(request.signal)])
  setTransport(respond)
  return {
    respond,
    async signIn(identity = '13900000001') {
      const post = (path: string, data: object) =>
        httpRequest({ url: `http://127.0.0.1:8000/api/v1${path}`, method: 'POST', data })
      await post('/otp/send', { receiver: identity, purpose: 'login' })
      const response = await post('/auth/login/otp', { identity, code })
      if (response.statusCode !== 200) throw new Error(JSON.stringify(response.data))
      return response.data as SignInResponse
    },
    end() {
      setTransport()
      backend.close()
    },
  }
}

/** Like a network: an aborted request is rejected, while the backend continues. */
function givenUp(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
}
