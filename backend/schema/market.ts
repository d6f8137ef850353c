/** An anchor as it is kept; whether the price has crossed it since follows from the prices. */
export interface StoredAnchor {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  anchor_price: number
  remark: string
  notify_enabled: boolean
  /** Only prices that came out after this day can trigger it. */
  armed_on: string
}
