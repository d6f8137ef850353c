/** An error response with a message for the user. Throw it with `fail`. */
export class ApiError extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** Additional data for the app. */
    readonly detail?: object,
    readonly headers: Record<string, string> = {},
  ) {
    super(message)
  }
}

export function fail(status: number, message: string): never {
  throw new ApiError(status, message)
}
