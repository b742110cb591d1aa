const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
const words = new Intl.Segmenter(undefined, { granularity: 'word' })
/** Longer than any character that people write, and short enough to be looked at in no time. */
const LOOKAHEAD = 64

/** At most `limit` UTF-16 units of the text; an emoji or an accented letter at the end stays whole or goes. */
export function cutText(text: string, limit: number): string {
  if (text.length <= limit) return text
  const end = characters.segment(text.slice(0, limit + LOOKAHEAD)).containing(limit)?.index
  return text.slice(0, end || limit)
}

/** Where to cut near a place, so that words stay whole: there, or before the word that it stands in. */
export function placeBetweenWords(text: string, place: number): number {
  if (place <= 0) return 0
  if (place >= text.length) return text.length
  const from = Math.max(0, place - LOOKAHEAD)
  return from + words.segment(text.slice(from, place + LOOKAHEAD)).containing(place - from)!.index
}
