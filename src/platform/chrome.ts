import { reactive, readonly } from 'vue'
import { topPage } from './pages'

/** The parts of the screen outside of the page: native bars, background and controls. */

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
  /** The title of the page that uses the native navigation bar. */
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

export function setPageBackground(color: string): void {
  document.documentElement.style.backgroundColor = color
  const scroller = topPage.value?.lifecycle.scroller.value
  if (scroller) scroller.style.backgroundColor = color
}

/** Sets the theme of native controls: keyboard, pickers and scroll bars. */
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
