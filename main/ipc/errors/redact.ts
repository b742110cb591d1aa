const TOKEN_CHARACTERS = /[A-Za-z0-9._~+/=-]/.source
const BEARER = new RegExp(`bearer\\s+${TOKEN_CHARACTERS}+`, 'gi')
const KEY_SHAPED = /\b(?:sk|pk|rk|api|key|tok)[-_][A-Za-z0-9._-]{8,}/gi
// A name may be the end of a longer one ("x_api_key", "accessToken") and may stand in JSON that was written as
// a text. A value ends only at white space, a quote or a comma: one unusual character must not leave the rest
// of a secret standing.
const NAMED_SECRET =
  /((?:api[_-]?key|secret|token|password|passwd|authorization)(?:\\*["'])?\s*[:=]\s*(?:\\*["'])?)(?!\[redacted)[^\s"',]+/gi

const PATH_START =
  /(?:\/(?:home|Users|root|var|tmp|opt|private|mnt|media|run|Volumes|usr|etc|srv)(?=\/)|\b[A-Za-z]:\\|\\\\[\w.$-]+\\)/
    .source
// System errors put the path into quotes, and then it may hold blanks: the title of a novel, say.
const QUOTED_PATH = new RegExp(`(["'])${PATH_START}[^"'\\n]*\\1`, 'g')
const BARE_PATH = new RegExp(`${PATH_START}[^\\s"'<>|:*?]*`, 'g')

export function redactSecretText(text: string): string {
  return text
    .replace(BEARER, 'Bearer [redacted]')
    .replace(KEY_SHAPED, '[redacted-api-key]')
    .replace(NAMED_SECRET, '$1[redacted]')
}

export function redactFilesystemPaths(text: string): string {
  return text.replace(QUOTED_PATH, '$1[path]$1').replace(BARE_PATH, '[path]')
}

export function sanitizeErrorText(text: string): string {
  return redactFilesystemPaths(redactSecretText(text))
}
