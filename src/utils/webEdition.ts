import { WEB_URL } from '@/config'
import { phoneHost } from '@/platform/host'
import { copyText } from './clipboard'
import { showInfo } from './toast'

export const openWebEdition = (): Promise<void> =>
  phoneHost()
    .openAddress(WEB_URL)
    .catch(() => showInfo('没能打开浏览器，请复制链接'))

export const copyWebAddress = () => copyText(WEB_URL, '链接已复制，可用浏览器打开')
