import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  onPhoneAppearance,
  phoneAppearance,
  setControlStyle,
  setNavigationBarColor,
  setPageBackground,
  setTabBarStyle,
} from '@/platform/chrome'
import { afterNavigation, topPage } from '@/platform/pages'
import { storage } from '@/utils/storage'

const chromeColors = {
  light: {
    navFrontColor: '#000000',
    navBackgroundColor: '#FFFFFF',
    tabColor: '#666666',
    tabSelectedColor: '#1A6DFF',
    tabBackgroundColor: '#FFFFFF',
    tabBorderStyle: 'black',
    pageBackground: '#f7f7f7',
  },
  dark: {
    navFrontColor: '#FFFFFF',
    navBackgroundColor: '#1E1E1E',
    tabColor: '#A0A0A0',
    tabSelectedColor: '#4D8DFF',
    tabBackgroundColor: '#1E1E1E',
    tabBorderStyle: 'white',
    pageBackground: '#121212',
  },
} as const

const isTheme = (value: unknown): value is 'light' | 'dark' => value === 'light' || value === 'dark'

/** Runs one step of applying the theme. If the device doesn't support it, the others still run. */
function tryStep(failure: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    console.warn(`[theme] ${failure}:`, error)
  }
}

export const useThemeStore = defineStore('theme', () => {
  const preference = ref(storage.get('app_theme') || 'light')
  const systemTheme = ref<'light' | 'dark'>('light')
  const currentTheme = computed(() => (preference.value === 'system' ? systemTheme.value : preference.value))

  function setPreference(value: string): void {
    preference.value = isTheme(value) || value === 'system' ? value : 'light'
    tryStep('保存外观选择失败', () => storage.set('app_theme', preference.value))
    applyUIStyle(preference.value)
    if (preference.value === 'system')
      tryStep('切换跟随系统时读取系统主题失败', () => setSystemTheme(phoneAppearance()))
    applyNativeTheme()
    syncHtmlTheme()
  }

  function applyUIStyle(value: string): void {
    tryStep('设置系统 UI 风格失败', () => setControlStyle(isTheme(value) ? value : 'auto'))
  }

  function setSystemTheme(value: unknown): void {
    if (!isTheme(value)) {
      console.warn('[theme] 忽略非 light/dark 的系统主题值:', value)
      return
    }
    systemTheme.value = value
    applyNativeTheme()
    syncHtmlTheme()
  }

  /** Sets the theme for everything outside the app's root element. */
  function syncHtmlTheme(): void {
    document.documentElement.dataset.theme = currentTheme.value
  }

  /** Sets the colours of the native bars, which CSS can't. */
  function applyNativeTheme(): void {
    const colors = chromeColors[currentTheme.value === 'dark' ? 'dark' : 'light']
    tryStep('设置导航栏颜色失败', () =>
      setNavigationBarColor({ frontColor: colors.navFrontColor, backgroundColor: colors.navBackgroundColor }),
    )
    if (topPage.value?.route.tab !== undefined) {
      tryStep('设置 tabBar 样式失败', () =>
        setTabBarStyle({
          color: colors.tabColor,
          selectedColor: colors.tabSelectedColor,
          backgroundColor: colors.tabBackgroundColor,
          borderStyle: colors.tabBorderStyle,
        }),
      )
    }
    tryStep('设置窗口背景色失败', () => setPageBackground(colors.pageBackground))
  }

  function init(): void {
    applyUIStyle(preference.value)
    tryStep('读取系统主题失败', () => setSystemTheme(phoneAppearance()))
    tryStep('监听系统主题失败', () => onPhoneAppearance(setSystemTheme))
    applyNativeTheme()
    syncHtmlTheme()
    afterNavigation(() => setTimeout(applyNativeTheme))
  }

  return {
    preference,
    systemTheme,
    currentTheme,
    dataTheme: currentTheme,
    setPreference,
    applyUIStyle,
    setSystemTheme,
    applyNativeTheme,
    syncHtmlTheme,
    init,
  }
})
