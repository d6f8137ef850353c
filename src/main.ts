import '@/styles/tokens.css'
import '@/styles/base.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { startAppLife } from '@/platform/appLife'
import { installPages, openFirstPage } from '@/platform/pages'
import App from './App.vue'
import { entryPage, routes } from './routes'
import { onHide, onLaunch, onShow } from './startup'

const app = createApp(App)
app.use(createPinia())
// What a page throws counts as any other uncaught error, for the console and for telemetry.
app.config.errorHandler = (error) => reportError(error)
installPages({ routes })
startAppLife({ onLaunch, onShow, onHide })
// The start screen stays until there is a page to show.
void openFirstPage(entryPage).then(() => app.mount('#app'))
