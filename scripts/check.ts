import { spawn } from 'node:child_process'

/**
 * All static checks, run in parallel. Each prints its output when it has ended. ESLint has no cache, as its rules also
 * read other files: it would miss errors in files that haven't changed themselves.
 */
const checks = [
  'vue-tsc --noEmit --incremental --tsBuildInfoFile node_modules/.cache/vue-tsc.tsbuildinfo',
  'eslint --concurrency 3 .',
  'depcruise src backend --config .dependency-cruiser.cjs',
  'knip --no-progress',
  'prettier --check --log-level warn --cache --cache-strategy content .',
]

async function passes(command: string): Promise<boolean> {
  const check = spawn(command, { shell: true, env: { FORCE_COLOR: '1', ...process.env } })
  let printed = ''
  for (const output of [check.stdout, check.stderr]) output.on('data', (text) => (printed += String(text)))
  const code = await new Promise((resolve) => check.on('close', resolve))
  console.log(`${code === 0 ? '✓' : '✗'} ${command}\n${printed}`)
  return code === 0
}

const results = await Promise.all(checks.map(passes))
if (results.includes(false)) process.exitCode = 1
