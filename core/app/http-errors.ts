/** The ways in which a request to the data service fails; callers tell them apart by type. */

/** The request did not complete. */
export class HttpNetworkError extends Error {
  override readonly name = "HttpNetworkError";

  constructor(
    message: string,
    readonly code: "TIMEOUT" | "NETWORK" = "NETWORK",
  ) {
    super(message);
  }
}

/** The service doesn't accept who is asking, or nobody is signed in there. */
export class HttpAuthError extends Error {
  override readonly name = "HttpAuthError";

  constructor(
    message: string,
    readonly status = 401,
  ) {
    super(message);
  }
}

/** The service rejects the request itself; `detail` is its own explanation, if it gave one. */
export class HttpClientError extends Error {
  override readonly name = "HttpClientError";

  constructor(
    message: string,
    readonly status: number,
    readonly detail?: string,
  ) {
    super(message);
  }
}

/** The service is in trouble. */
export class HttpServerError extends Error {
  override readonly name = "HttpServerError";

  constructor(
    message: string,
    readonly status: number,
    readonly detail?: string,
  ) {
    super(message);
  }
}
