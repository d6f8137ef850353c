import { benchAnalysis } from './bench/analysis'
import { benchBooks } from './bench/books'
import { benchCharts } from './bench/charts'
import { benchPages } from './bench/pages'
import { benchPortfolio } from './bench/portfolio'
import { benchStartup } from './bench/startup'
import { printTable, type Row } from './bench/table'
import { closeBrowser } from '../tests/journeys/support'

/** Each measures what people wait for: pages at four times slowed CPU, answers for a large ledger. */
const benches: (() => Promise<Row[]>)[] = [
  benchStartup,
  benchCharts,
  benchBooks,
  benchPages,
  benchPortfolio,
  benchAnalysis,
]

const rows: Row[] = []
for (const bench of benches) rows.push(...(await bench()))
await closeBrowser()
if (!printTable(rows)) {
  console.error('A budget is not kept.')
  process.exitCode = 1
}
