import type { Account } from './accounts/account'
import type { AttemptLimiter } from './accounts/attemptLimiter'
import type { SignInCodes } from './accounts/signInCodes'
import type { SendMail } from './mail/mail'
import type { Clock } from './market/clock'
import type { PictureReader } from './pictures/placedText'
import type { Store } from './storage/store'
import type { Scenes } from './webSignIn/scenes'

/** The objects that request handlers and tasks share. Use `accountOf` for the data of one user. */
export interface Context {
  store: Store
  clock: Clock
  codes: SignInCodes
  passwordLimiter: AttemptLimiter
  scenes: Scenes
  accountOf(user: string): Account
  /** Undefined if no mail server is configured. */
  sendMail?: SendMail
  pictures: PictureReader
}
