/**
 * Reduces whatever an update threw to one short code that is fit to be sent. Each error in the
 * chain of causes is tried by its own code, then by its HTTP status, then by known openings of its
 * message; the first hit wins. The outer error counts as the first of the four looks.
 */
const DEEPEST_CAUSE = 4;
const CODE = /^(HTTP_ERROR_[45]\d\d|ERR_[A-Z0-9_]{1,70}|E[A-Z0-9_]{2,20})$/;
const STATUS_IN_MESSAGE = /^Cannot download "[^"\r\n]*", status (\d{3}):/;
const BROWSER_ERROR = /^(?:Error:\s*)?net::(ERR_[A-Z0-9_]{1,70})/;
const SOCKET_ERROR =
  /^(?:(?:getaddrinfo|connect|read|write) )?(ENOTFOUND|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH)\b/;

interface Failure {
  code?: unknown;
  message?: unknown;
  statusCode?: unknown;
  cause?: unknown;
}

function ownCode({ code, message, statusCode }: Failure): string | undefined {
  if (CODE.test(String(code))) return String(code);
  const text = String(message);
  // Without a status this is NaN, which fails both comparisons below, so the message patterns get
  // their turn.
  const status = Number(statusCode ?? STATUS_IN_MESSAGE.exec(text)?.[1]);
  if (status >= 400 && status <= 599) return `HTTP_ERROR_${status}`;
  return (BROWSER_ERROR.exec(text) ?? SOCKET_ERROR.exec(text))?.[1];
}

/** One word for why an update failed. Messages hold addresses and paths, so none of them is passed on. */
export function updateFailureCode(error: unknown): string {
  let next = error;
  for (let depth = 0; next && depth < DEEPEST_CAUSE; depth++) {
    const failure: Failure = typeof next === 'string' ? { message: next } : next;
    const code = ownCode(failure);
    if (code) return code;
    next = failure.cause;
  }
  return 'UNKNOWN';
}
