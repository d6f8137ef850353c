/** The service's URLs, fixed at build time. */
interface EnvConfig {
  name: string
  apiUrl: string
  webUrl: string
  helpSiteUrl: string
}

/** Returns the API's URL. `service` may already end with `/api/v1`. */
const apiOf = (service: string) => `${service.replace(/(\/api\/v1)?\/*$/, '')}/api/v1`

const loopback = { apiUrl: 'http://127.0.0.1:8000/api/v1', webUrl: 'http://127.0.0.1:8000/web-login' }
const helpSiteUrl = import.meta.env.VITE_HELP_SITE_URL || 'https://help.velmora.example'

const ENV_CONFIGS: Record<'local' | 'test' | 'prod', EnvConfig> = {
  local: { name: '本地开发 (Local)', ...loopback, helpSiteUrl },
  test: { name: '测试环境（已下线）', ...loopback, helpSiteUrl },
  prod: {
    name: '生产 (Prod)',
    apiUrl: apiOf(import.meta.env.VITE_API_URL || 'https://api.velmora.example'),
    webUrl: import.meta.env.VITE_WEB_URL || 'https://api.velmora.example',
    helpSiteUrl,
  },
}

export const ENV_MODE = __ENV_MODE__
const config = ENV_CONFIGS[ENV_MODE]

/** In local development, the backend may serve the app itself, on any port. Then use that backend. */
const ownBackend = ENV_MODE === 'local' && /^https?:$/.test(location.protocol) ? location.origin : undefined

export const ENV_NAME = config.name
export const API_BASE_URL = ownBackend ? `${ownBackend}/api/v1` : config.apiUrl
export const WEB_URL = ownBackend ? `${ownBackend}/web-login` : config.webUrl
export const HELP_SITE_URL = config.helpSiteUrl
/** Without a help site, the app shows its own help pages. */
export const HAS_HELP_SITE = Boolean(import.meta.env.VITE_HELP_SITE_URL)
export const WEBSITE_URL = import.meta.env.VITE_WEBSITE_URL || 'https://velmora.example'
/** The number under which the service is registered with the authorities, and where to look it up. */
export const SITE_FILING = {
  number: import.meta.env.VITE_SITE_FILING || '示例 ICP 备 00000000 号',
  address: 'https://beian.miit.gov.cn/',
}
/** The host of the example screenshots for text recognition. */
export const PICTURES_URL =
  import.meta.env.VITE_PICTURES_URL || (ownBackend ?? 'https://pictures.velmora.example')
