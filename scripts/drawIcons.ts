import { mkdirSync, readFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findBrowser } from './browser'

/**
 * Draws the icons of the tab bar and the app's logo: `npx tsx scripts/drawIcons.ts`. Unselected icons are outlines,
 * selected ones solid.
 */
const colors = { light: ['#666666', '#1A6DFF'], dark: ['#A0A0A0', '#4D8DFF'] } as const

/** Paths for a grid of 24 × 24. `cut` is drawn into a hole of the solid icon. */
const icons: Record<string, { outline: string; solid: string }> = {
  home: {
    outline:
      '<path d="M4 10.6 12 4l8 6.6V19a1.5 1.5 0 0 1-1.5 1.5h-13A1.5 1.5 0 0 1 4 19z"/><path d="M9.4 15.4c1.5 1.2 3.7 1.2 5.2 0"/>',
    solid:
      '<path class="fill" d="M4 10.6 12 4l8 6.6V19a1.5 1.5 0 0 1-1.5 1.5h-13A1.5 1.5 0 0 1 4 19z"/><path class="cut" d="M9.4 15.4c1.5 1.2 3.7 1.2 5.2 0"/>',
  },
  portfolio: {
    outline:
      '<rect x="3.5" y="7.5" width="17" height="12.5" rx="2.4"/><path d="M8.5 7.2V6a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v1.2M3.8 12.6h16.4M12 11.6v2.4"/>',
    solid:
      '<rect class="fill" x="3.5" y="7.5" width="17" height="12.5" rx="2.4"/><path d="M8.5 7.2V6a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v1.2"/><path class="cut" d="M3.2 12.8h17.6M12 11.4v3"/>',
  },
  analysis: {
    outline:
      '<path d="M10.4 4.2a8.2 8.2 0 1 0 9.4 9.4h-7.9a1.5 1.5 0 0 1-1.5-1.5z"/><path d="M14.2 3.6a7.6 7.6 0 0 1 6.2 6.2h-5a1.2 1.2 0 0 1-1.2-1.2z"/>',
    solid:
      '<path class="fill" d="M10.4 4.2a8.2 8.2 0 1 0 9.4 9.4h-7.9a1.5 1.5 0 0 1-1.5-1.5z"/><path class="fill" d="M14.2 3.6a7.6 7.6 0 0 1 6.2 6.2h-5a1.2 1.2 0 0 1-1.2-1.2z"/>',
  },
  my: {
    outline: '<circle cx="12" cy="8" r="4.1"/><path d="M4.4 20.2c.5-4 3.6-6.2 7.6-6.2s7.1 2.2 7.6 6.2z"/>',
    solid:
      '<circle class="fill" cx="12" cy="7.6" r="3.9"/><path class="fill" d="M4.4 20.4c.5-3.6 3.6-5.4 7.6-5.4s7.1 1.8 7.6 5.4z"/>',
  },
}

const folder = 'public/static/tabbar'
mkdirSync(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: await findBrowser() })
const page = await browser.newPage({ viewport: { width: 24, height: 24 }, deviceScaleFactor: 3 })
for (const [theme, pair] of Object.entries(colors)) {
  for (const [name, shapes] of Object.entries(icons)) {
    for (const [state, shape] of Object.entries({ outline: shapes.outline, solid: shapes.solid })) {
      const color = state === 'solid' ? pair[1] : pair[0]
      await page.setContent(`<style>
        body { margin: 0; background: transparent }
        svg { display: block; fill: none; stroke: ${color}; stroke-width: 1.6; stroke-linecap: round; stroke-linejoin: round }
        .fill { fill: ${color} }
        .cut { stroke: ${theme === 'dark' ? '#1E1E1E' : '#FFFFFF'} }
      </style><svg width="24" height="24" viewBox="0 0 24 24">${shape}</svg>`)
      const file = `${name}${state === 'solid' ? '_selected' : ''}${theme === 'dark' ? '_dark' : ''}.png`
      await page.screenshot({ path: `${folder}/${file}`, omitBackground: true })
    }
  }
}

const logo = await browser.newPage({ viewport: { width: 96, height: 96 }, deviceScaleFactor: 3 })
await logo.setContent(
  `<style>body { margin: 0 } svg { display: block }</style>${readFileSync('public/static/icon.svg', 'utf8')}`,
)
await logo.screenshot({ path: 'public/static/logo.png', omitBackground: true })
await browser.close()
