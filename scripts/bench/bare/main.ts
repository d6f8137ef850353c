import { createApp, h } from 'vue'

// The framework without an app: the lower limit for startup times.
createApp({ render: () => h('button', '首页') }).mount('#app')
