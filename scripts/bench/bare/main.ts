import { createApp, h } from 'vue'

// The same framework with nothing in it: what no app can be quicker than.
createApp({ render: () => h('button', '首页') }).mount('#app')
