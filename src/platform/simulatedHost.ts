import { browserHost } from './browserHost'
import type { PhoneHost } from './host'

export type SimulatedPhone = 'ios' | 'android' | 'harmony'

const phones = {
  ios: { brand: 'Sample', model: 'Sample Phone i', system: 'iOS 18.2' },
  android: { brand: 'Sample', model: 'Sample Phone a', system: 'Android 15' },
  harmony: { brand: 'Sample', model: 'Sample Phone h', system: 'HarmonyOS 5.0' },
} as const

/**
 * A simulated phone for development. It signs in with WeChat and Apple, with data that only the local backend
 * accepts.
 */
export function simulatedHost(phone: SimulatedPhone): PhoneHost {
  return {
    ...browserHost,
    systemInfo: () => ({
      ...phones[phone],
      platform: phone,
      hostName: 'simulated',
      appVersion: '1.0.0',
      appBuild: 100,
      channel: 'official',
      deviceId: `simulated-${phone}-0001`,
      language: 'zh-CN',
    }),
    networkType: () => (navigator.onLine ? 'wifi' : 'none'),
    signInProviders: () => (phone === 'ios' ? ['wechat', 'apple'] : ['wechat']),
    signInWithWeChat: async () => ({ code: 'simulated-wechat-0001' }),
    signInWithApple: async () => ({
      userId: 'simulated-apple-user-0001',
      identityToken: 'simulated-apple-identity-0001',
      authorizationCode: 'simulated-apple-code-0001',
      fullName: { familyName: '林', givenName: '小满' },
      email: 'sample@example.com',
    }),
    isWeChatInstalled: () => true,
  }
}
