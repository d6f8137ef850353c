/** A stored target price. Whether it was reached is calculated from the prices. */
export interface StoredAnchor {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  anchor_price: number
  remark: string
  notify_enabled: boolean
  /** Only prices published after this date can reach the target price. */
  armed_on: string
}
