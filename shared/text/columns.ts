/** From here on a character takes two columns. */
export const FIRST_WIDE = 0x2e80
export const isHangul = (code: number) => code >= 0xac00 && code <= 0xd7af
/** Quotation marks, dashes and dots are as wide as the characters around them. */
const isWideAmongWide = (code: number) => code >= 0x2014 && code <= 0x2026
/** Accents and vowels that stand above or below a letter. */
const isMark = (code: number) =>
  (code >= 0x300 && code < 0x370) ||
  (code >= 0xe31 && code <= 0xe4e && code !== 0xe32 && code !== 0xe33 && (code < 0xe3f || code > 0xe46))

/** How wide a text is where all letters are equally wide and those of East Asia take the room of two. */
export function columnsOf(text: string): number {
  let columns = text.length
  let wide = 0
  let dependent = 0
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code < 0x300) continue
    if (code >= FIRST_WIDE) wide++
    else if (isWideAmongWide(code)) dependent++
    else if (isMark(code)) columns--
  }
  return columns + wide + (wide > 0 ? dependent : 0)
}
