/** An answer that tells the user what to put right; thrown by `fail` and turned into a body by the app. */
export class ApiError extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** What the app reads of it, where words aren't enough. */
    readonly detail?: object,
    readonly headers: Record<string, string> = {},
  ) {
    super(message)
  }
}

export function fail(status: number, message: string): never {
  throw new ApiError(status, message)
}
