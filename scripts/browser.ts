import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { delimiter, join } from 'node:path'
import process from 'node:process'
import { pathToFileURL } from 'node:url'

/** The headless shell first, as it is twice as fast as the others. */
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
]
const usualPlaces = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:/Program Files/Google/Chrome/Application/chrome.exe',
  'C:/Program Files (x86)/Microsoft/Edge/Application/msedge.exe',
]

/**
 * The browser that the variable `CHROMIUM` names, else one on the PATH or in the usual folders, else the one that
 * Playwright has installed.
 */
export async function findBrowser(): Promise<string | undefined> {
  if (process.env.CHROMIUM) {
    if (!existsSync(process.env.CHROMIUM))
      throw new Error(`CHROMIUM names ${process.env.CHROMIUM}, which isn't there.`)
    return process.env.CHROMIUM
  }
  const folders = (process.env.PATH ?? '').split(delimiter)
  const candidates = [...folders.flatMap((folder) => names.map((name) => join(folder, name))), ...usualPlaces]
  const { chromium } = await import('playwright-core')
  return [...candidates, chromium.executablePath()].find((path) => path && existsSync(path))
}

/** Installs a browser: as root from the system's packages, else with Playwright. */
function installBrowser(): void {
  const run = (command: string, args: string[]) => execFileSync(command, args, { stdio: 'inherit' })
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', ['update', '-qq'])
    const install = (browser: string) =>
      run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', browser, 'fonts-noto-cjk'])
    try {
      install('chromium-headless-shell')
    } catch {
      install('chromium')
    }
  } else {
    const tool = createRequire(import.meta.url).resolve('playwright-core/package.json')
    run(process.execPath, [join(tool, '..', 'cli.js'), 'install', 'chromium'])
  }
}

export async function ensureBrowser(): Promise<string> {
  const browser = await findBrowser()
  if (browser) return browser
  console.log('No Chromium found; getting one.')
  try {
    installBrowser()
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
  }
  const installed = await findBrowser()
  if (!installed) throw new Error('The browser journeys need Chromium: install it, or name it in CHROMIUM.')
  return installed
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  try {
    await ensureBrowser()
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    process.exitCode = 1
  }
}
