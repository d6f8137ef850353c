import { getDividendBrief } from '../../src/records/dividends'
import { dividendBrief } from '../books/dividends/dividends'
import { serve } from '../serve'

export const dividends = [serve(getDividendBrief, ({ account }) => dividendBrief(account))]
