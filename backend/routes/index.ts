import type { ServedEndpoint } from '../http/serve'
import { account } from './account'
import { allocation } from './allocation'
import { assetHistory } from './assetHistory'
import { assets } from './assets'
import { cash } from './cash'
import { catalogue } from './catalogue'
import { charts } from './charts'
import { dividends } from './dividends'
import { feedback } from './feedback'
import { goals } from './goals'
import { home } from './home'
import { imports } from './imports'
import { indexes } from './indexes'
import { insurance } from './insurance'
import { liabilities } from './liabilities'
import { market } from './market'
import { messages } from './messages'
import { operator } from './operator'
import { plans } from './plans'
import { portfolios } from './portfolios'
import { profit } from './profit'
import { profitRanks } from './profitRanks'
import { rebalancing } from './rebalancing'
import { simpleTransactions } from './simpleTransactions'
import { tags } from './tags'
import { trades } from './trades'
import { valuations } from './valuations'

/** All endpoints of this backend, in any order. */
export const served: ServedEndpoint[] = [
  ...account,
  ...messages,
  ...operator,
  ...feedback,
  ...portfolios,
  ...assets,
  ...assetHistory,
  ...catalogue,
  ...profit,
  ...profitRanks,
  ...tags,
  ...trades,
  ...simpleTransactions,
  ...imports,
  ...plans,
  ...cash,
  ...liabilities,
  ...insurance,
  ...goals,
  ...home,
  ...allocation,
  ...rebalancing,
  ...dividends,
  ...charts,
  ...market,
  ...indexes,
  ...valuations,
]
