const TOKEN_CHARACTERS = /[A-Za-z0-9._~+/=-]/.source
const BEARER = new RegExp(`bearer\\s+${TOKEN_CHARACTERS}+`, 'gi')
const KEY_SHAPED = /\b(?:sk|pk|rk|api|key|tok)[-_][A-Za-z0-9._-]{8,}/gi
// A name may carry a prefix ("x_api_key"), and a value ends only at white space, a quote or a comma:
// one unusual character must not leave the rest of a secret standing.
const NAMED_SECRET =
  /((?:\b|_)(?:api[_-]?key|access_token|refresh_token|client_secret|secret|token|password|passwd|authorization)["']?\s*[:=]\s*["']?)(?!\[redacted)[^\s"',]+/gi

const HOME_PATH =
  /(?:\/(?:home|Users|root|var|tmp|opt|private|mnt|media|usr|etc|srv)(?=\/)|\b[A-Za-z]:\\|\\\\[\w.$-]+\\)[^\s"'<>|:*?]*/g

export function redactSecretText(text: string): string {
  return text
    .replace(BEARER, 'Bearer [redacted]')
    .replace(KEY_SHAPED, '[redacted-api-key]')
    .replace(NAMED_SECRET, '$1[redacted]')
}

export function redactFilesystemPaths(text: string): string {
  return text.replace(HOME_PATH, '[path]')
}

export function sanitizeErrorText(text: string): string {
  return redactFilesystemPaths(redactSecretText(text))
}
