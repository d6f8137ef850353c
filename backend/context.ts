import type { Account } from './account'
import { chinaDate, shiftDate, toDay } from './market/calendar'
import type { SendMail } from './mail'
import type { TaskRunner } from './operator/taskRunner'
import type { PasswordTries } from './passwordTries'
import type { PictureReader } from './pictures/placedText'
import type { SignInCodes } from './signInCodes'
import type { Store } from './store'
import type { Scenes } from './webSignIn/scenes'

export interface Clock {
  now(): Date
  /** The day in China as YYYY-MM-DD, or the day that the settings fixed. */
  today(): string
  /** Begins the next day; only where the settings fixed it, as it does so by itself otherwise. */
  moveOn?(): void
}

/** What the backend consists of. Whatever belongs to one user is reached through `accountOf`. */
export interface Context {
  store: Store
  clock: Clock
  codes: SignInCodes
  passwordTries: PasswordTries
  scenes: Scenes
  accountOf(user: string): Account
  /** None where no mail server is set. */
  sendMail?: SendMail
  pictures: PictureReader
  tasks: TaskRunner
}

/** What the tasks themselves work with. */
export type Services = Omit<Context, 'tasks'>

/** An answer that tells the user what to put right; thrown by `fail` and turned into a body by the app. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** What the app reads of it, where words aren't enough. */
    readonly detail?: object,
    readonly headers: Record<string, string> = {},
  ) {
    super(message)
  }
}

export function fail(status: number, message: string): never {
  throw new Refusal(status, message)
}

export function createClock(fixedDay?: string): Clock {
  const now = () => new Date()
  if (!fixedDay) return { now, today: () => chinaDate(now()) }
  let day = fixedDay
  // What is entered on that day was created on it, at this time of the day.
  const start = toDay(chinaDate(now()))
  return {
    now: () => new Date(Date.now() + (toDay(day) - start) * 86_400_000),
    today: () => day,
    moveOn: () => void (day = shiftDate(day, 1)),
  }
}
