import '@/platform/polyfills'
import '@/styles/tokens.css'
import '@/styles/base.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { onFileMissing, startAppLifecycle } from '@/platform/appLifecycle'
import { installPages, openFirstPage } from '@/platform/pages'
import App from './App.vue'
import { entryPage, fetchPages, routes } from './routes'
import { offerNewApp, onHide, onLaunch, onShow, tellPageMissing } from './startup'

/** By then the first page has what it needs, in milliseconds. */
const startTime = 3000

const app = createApp(App)
app.use(createPinia())
// What a page throws counts as any other uncaught error, for the console and for telemetry.
app.config.errorHandler = (error) => reportError(error)
installPages({ routes, onLoadFailed: tellPageMissing })
startAppLifecycle({ onLaunch, onShow, onHide })
onFileMissing(() => void offerNewApp())
// The start screen stays until there is a page to show: where the address leads nowhere, home, which is always there.
void openFirstPage(entryPage)
  .catch(() => {})
  .then(() => {
    app.mount('#app')
    setTimeout(() => void fetchPages(), startTime)
  })
