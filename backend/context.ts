import type { Account } from './accounts/account'
import type { AttemptLimiter } from './accounts/attemptLimiter'
import type { SignInCodes } from './accounts/signInCodes'
import type { SendMail } from './mail/mail'
import type { Clock } from './market/clock'
import type { PictureReader } from './pictures/placedText'
import type { Store } from './storage/store'
import type { Scenes } from './webSignIn/scenes'

/** What the backend consists of, but for the tasks that work with it. Whatever belongs to one user is reached through `accountOf`. */
export interface Context {
  store: Store
  clock: Clock
  codes: SignInCodes
  passwordLimiter: AttemptLimiter
  scenes: Scenes
  accountOf(user: string): Account
  /** None where no mail server is set. */
  sendMail?: SendMail
  pictures: PictureReader
}
