/** The meaning of a colour. `up` and `down` follow the user's colours for gains and losses. */
export type Tone = 'brand' | 'up' | 'down' | 'info' | 'success' | 'warning' | 'danger'
