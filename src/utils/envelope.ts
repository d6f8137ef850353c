/** Some answers of the service come bare, some in an envelope. */
export type Enveloped<T> = T | { code: number; data?: T | null }

export function openEnvelope<T extends object>(answer: Enveloped<T> | null | undefined): T | undefined {
  if (!answer || !('code' in answer) || !('data' in answer)) return (answer as T | null) ?? undefined
  return answer.data ?? undefined
}
