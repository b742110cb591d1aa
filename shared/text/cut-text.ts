const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
/** Longer than any character that people write, and short enough to be looked at in no time. */
const LOOKAHEAD = 64

/** At most `limit` UTF-16 units of the text; an emoji or an accented letter at the end stays whole or goes. */
export function cutText(text: string, limit: number): string {
  if (text.length <= limit) return text
  const end = characters.segment(text.slice(0, limit + LOOKAHEAD)).containing(limit)?.index
  return text.slice(0, end || limit)
}
