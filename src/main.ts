import '@/platform/polyfills'
import '@/styles/tokens.css'
import '@/styles/base.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { onFileMissing, startAppLifecycle } from '@/platform/appLifecycle'
import { installPages, openFirstPage } from '@/platform/pages'
import App from './App.vue'
import { entryPage, fetchPages, routes } from './routes'
import { offerNewApp, onHide, onLaunch, onShow, showPageMissing } from './startup'

/** How long the first page usually needs to load its data, in milliseconds. */
const startTime = 3000

const app = createApp(App)
app.use(createPinia())
// Handles errors in components like any other uncaught error: in the console and in telemetry.
app.config.errorHandler = (error) => reportError(error)
installPages({ routes, onLoadFailed: showPageMissing })
startAppLifecycle({ onLaunch, onShow, onHide })
onFileMissing(() => void offerNewApp())
// The start screen stays until a page is ready. If the URL matches no page, home opens.
void openFirstPage(entryPage)
  .catch(() => {})
  .then(() => {
    app.mount('#app')
    setTimeout(() => void fetchPages(), startTime)
  })
