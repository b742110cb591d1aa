/** Scripts that set no blank between their sentences, and the marks that stand in them. */
const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\u3000-\u303f\uff00-\uffef“”‘’…—]/u

/** What follows stands right behind it. A straight quotation mark opens where no word stands before it. */
const OPENS = /[\p{Ps}\p{Pi}]$|(?:^|[\s\p{Ps}\p{Pi}])["']$/u
const BEGINS_WORD = /^[\p{L}\p{N}\p{Ps}\p{Pi}]/u

/** What was dictated, as it is to stand between two texts: with blanks only where the script has them. */
export function betweenTexts(before: string, spoken: string, after = ''): string {
  const words = spoken.trim()
  if (words === '') return ''
  const lead = needsBlank(before, words) ? ' ' : ''
  const trail = BEGINS_WORD.test(after) && needsBlank(words, after) ? ' ' : ''
  return lead + words + trail
}

function needsBlank(before: string, after: string): boolean {
  if (before === '' || /\s$/u.test(before) || OPENS.test(before)) return false
  return !WITHOUT_BLANKS.test(before.slice(-1)) || !WITHOUT_BLANKS.test(after.slice(0, 1))
}
