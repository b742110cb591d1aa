/**
 * Models escape twice at times: a passage comes with `\"` for a quote, or with `\n` for a line break. Only where no real
 * one stands beside them are such escapes not meant.
 */
const ESCAPES: readonly { escaped: string; plain: string; isMeant: RegExp }[] = [
  { escaped: '\\"', plain: '"', isMeant: /(?<!\\)"/ },
  { escaped: "\\'", plain: "'", isMeant: /(?<!\\)'/ },
  { escaped: '\\n', plain: '\n', isMeant: /\n/ },
]

/** Undoes the escapes that were not meant in `text`, in it or in what was sent beside it. */
export function normalizeEscapedProse(text: string, target = text): string {
  return ESCAPES.filter(({ escaped, isMeant }) => text.includes(escaped) && !isMeant.test(text)).reduce(
    (result, { escaped, plain }) => result.replaceAll(escaped, plain),
    target,
  )
}
