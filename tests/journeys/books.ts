import type { Page } from 'playwright-core'

/** Sends an API request as the signed-in user of a page. */
export function ask<T>(page: Page, path: string, body?: object): Promise<T> {
  return page.evaluate(
    async ([asked, sent]) => {
      const headers = {
        Authorization: `Bearer ${JSON.parse(localStorage.getItem('auth_token') ?? '""')}`,
        'Content-Type': 'application/json',
      }
      const call = { method: sent ? 'POST' : 'GET', headers, body: sent && JSON.stringify(sent) }
      return (await fetch(`/api/v1${asked}`, call)).json()
    },
    [path, body] as const,
  )
}

export const cents = (amount: number) => Math.round(amount * 100)
