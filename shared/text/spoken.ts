/** Scripts that set no blank between their sentences, and the marks that stand in them. */
const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\u3000-\u303f\uff00-\uffef“”‘’…—]/u

/** What was dictated, as it is to stand behind `before`: with a blank only where the script has one. */
export function behindText(before: string, spoken: string): string {
  const words = spoken.trim()
  const isApart = before === '' || /\s$/u.test(before)
  const runsOn = WITHOUT_BLANKS.test(before.slice(-1)) && WITHOUT_BLANKS.test(words.slice(0, 1))
  return isApart || runsOn || words === '' ? words : ` ${words}`
}
