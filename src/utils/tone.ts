/** What a colour says of the thing that bears it; `up` and `down` follow the user's scheme for rises and falls. */
export type Tone = 'brand' | 'up' | 'down' | 'info' | 'success' | 'warning' | 'danger'
