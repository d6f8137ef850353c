import type { Book } from '../books/book'
import type { UserRepository } from './userRepository'

/** The data of one user. Request handlers and calculations read and change it only through this interface. */
export interface Account extends UserRepository {
  /** The user's holdings with their entries. */
  readonly book: Book
}
