import { reactive, readonly } from 'vue'
import { topPage } from './pages'

/** What the phone draws around a page: bars, page background, and the look of its own controls. */

interface TabBarStyle {
  color: string
  selectedColor: string
  backgroundColor: string
  borderStyle: 'black' | 'white'
}

const chrome = reactive({
  tabBar: {
    color: '#666666',
    selectedColor: '#1A6DFF',
    backgroundColor: '#FFFFFF',
    borderStyle: 'black',
  } as TabBarStyle,
  redDots: {} as Record<number, boolean>,
  navigationBar: { frontColor: '#000000', backgroundColor: '#FFFFFF' },
  /** The title of the one page that keeps the system's bar. */
  title: '',
})

export const chromeState = readonly(chrome)

export function setNavigationBarColor(colors: { frontColor: string; backgroundColor: string }): void {
  chrome.navigationBar = colors
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colors.backgroundColor)
}

export function setNavigationBarTitle(title: string): void {
  chrome.title = title
  document.title = title
}

export function setTabBarStyle(style: TabBarStyle): void {
  chrome.tabBar = style
}

export function showTabBarRedDot(index: number): void {
  chrome.redDots[index] = true
}

export function hideTabBarRedDot(index: number): void {
  chrome.redDots[index] = false
}

/** Colours the ground behind the content of the page on top. */
export function setPageBackground(color: string): void {
  document.documentElement.style.backgroundColor = color
  const scroller = topPage.value?.lifecycle.scroller.value
  if (scroller) scroller.style.backgroundColor = color
}

/** The style of what the phone draws itself: keyboard, pickers, scroll bars. */
export function setControlStyle(style: 'light' | 'dark' | 'auto'): void {
  document.documentElement.style.colorScheme = style === 'auto' ? 'light dark' : style
}

const darkPhone = window.matchMedia('(prefers-color-scheme: dark)')

export function phoneAppearance(): 'light' | 'dark' {
  return darkPhone.matches ? 'dark' : 'light'
}

export function onPhoneAppearance(listener: (theme: 'light' | 'dark') => void): void {
  darkPhone.addEventListener('change', () => listener(phoneAppearance()))
}
