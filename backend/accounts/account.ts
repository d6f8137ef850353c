import type { Book } from '../books/book'
import type { UserRepository } from './userRepository'

/** What belongs to one user. Routes and books read and change it here, and nobody else's. */
export interface Account extends UserRepository {
  /** The holdings with their entries. */
  readonly book: Book
}
