/** A character of these scripts is nearly a token by itself; of others, four make one. */
const DENSE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}ー]/gu

/** The one estimate of the program. Whoever compares sizes must have them from here. */
export function estimateTokensFromText(text: string): number {
  const trimmed = text.trim()
  const dense = trimmed.match(DENSE)?.length ?? 0
  return Math.ceil(0.8 * dense + (trimmed.length - dense) / 4)
}
