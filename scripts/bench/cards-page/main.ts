import '@/styles/tokens.css'
import '@/styles/base.css'
import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import type { Asset } from '@/api/assets'
import AssetCard from '@/components/assets/asset-card/asset-card.vue'

/**
 * On a tap, requests the holdings of a portfolio and renders the first cards: the same as the app, but without a
 * page.
 */
const firstScreen = 3

async function showCards() {
  const answer = await fetch('./answer')
  const holdings = (await answer.json()) as Asset[]
  const cards = holdings.slice(0, firstScreen)
  createApp({ render: () => cards.map((item) => h(AssetCard, { item, showDetailEntry: true })) })
    .use(createPinia())
    .mount('#cards')
}

document.querySelector('#show')?.addEventListener('click', () => void showCards())
