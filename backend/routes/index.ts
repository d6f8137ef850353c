import type { Hono } from 'hono'
import type { Context } from '../context'
import { analysis } from './analysis'
import { anchors } from './anchors'
import { assets } from './assets'
import { cash } from './cash'
import { catalogue } from './catalogue'
import { home } from './home'
import { pendingTransactions } from './pending'
import { plans } from './plans'
import { portfolios } from './portfolios'
import { reference } from './reference'
import { tagFilter } from './tagFilter'
import { tags } from './tags'
import { transactionRecords } from './transactionRecords'
import { transactions } from './transactions'
import { upkeep } from './upkeep'

/** The areas of the books. Fixed paths such as "/assets/trend" come before those with an id. */
export const books: ((context: Context) => Hono)[] = [
  home,
  catalogue,
  reference,
  portfolios,
  tags,
  transactions,
  transactionRecords,
  pendingTransactions,
  cash,
  plans,
  anchors,
  analysis,
  tagFilter,
  upkeep,
  assets,
]
