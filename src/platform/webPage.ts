/** Whether a web page responds. On other sites, an error page counts, too: browsers don't reveal the status code. */
export async function isPageReachable(address: string, timeout = 10_000): Promise<boolean> {
  const isOwn = new URL(address, location.href).origin === location.origin
  try {
    const response = await fetch(address, {
      method: 'HEAD',
      mode: isOwn ? 'same-origin' : 'no-cors',
      credentials: 'omit',
      signal: AbortSignal.timeout(timeout),
    })
    return !isOwn || response.ok
  } catch {
    return false
  }
}

/** The URL of the running script, which is different for each version of the app. */
export const appScript = () => document.querySelector('script[type="module"][src]')?.getAttribute('src')

/** Whether a newer version of the app was deployed. Lazily loaded files of the running one are gone then. */
export async function isAppReplaced(timeout = 5000): Promise<boolean> {
  const currentScript = appScript()
  try {
    const response = await fetch(location.pathname, {
      cache: 'no-cache',
      signal: AbortSignal.timeout(timeout),
    })
    const page = await response.text()
    return (
      Boolean(currentScript) &&
      response.ok &&
      page.includes('id="app-script"') &&
      !page.includes(currentScript!)
    )
  } catch {
    return false
  }
}

export const restartApp = (): void => location.reload()
