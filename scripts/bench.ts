import { closeBrowser } from '../tests/journeys/support'
import { benchAnalysis } from './bench/analysis'
import { benchBooks } from './bench/books'
import { benchCharts } from './bench/charts'
import { benchPages } from './bench/pages'
import { benchPortfolio } from './bench/portfolio'
import { benchStartup } from './bench/startup'
import { printTable, type Row } from './bench/table'

/** Pages are measured at four times slowed CPU, responses with a large ledger. */
const benches: (() => Promise<Row[]>)[] = [
  benchStartup,
  benchCharts,
  benchBooks,
  benchPages,
  benchPortfolio,
  benchAnalysis,
]

// `npm run bench -- startup` runs only `benchStartup`.
const requested = process.argv.slice(2).map((name) => `bench${name}`.toLowerCase())
const rows: Row[] = []
for (const bench of benches)
  if (!requested.length || requested.includes(bench.name.toLowerCase())) rows.push(...(await bench()))
await closeBrowser()
if (!printTable(rows)) {
  console.error('A budget is not kept.')
  process.exitCode = 1
}
