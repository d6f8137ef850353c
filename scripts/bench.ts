import { benchStartup } from './bench/startup'
import { printTable, type Row } from './bench/table'

/** Each measures one thing that people wait for, at four times slowed CPU, beside the same work done bare. */
const benches: (() => Promise<Row[]>)[] = [benchStartup]

const rows: Row[] = []
for (const bench of benches) rows.push(...(await bench()))
if (!printTable(rows)) {
  console.error('A budget is not kept.')
  process.exitCode = 1
}
