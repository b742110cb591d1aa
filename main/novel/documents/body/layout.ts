/**
 * Plain text shows by blank lines or by wide spaces where a paragraph begins. The editor shows it by itself, so
 * where a text does either throughout, that is taken away; what goes beyond it, such as a second blank line
 * between two scenes, stays. So does whatever one of the texts around it does as well.
 */
export function withoutLayout(text: string, ...around: readonly string[]): string {
  const joined =
    isSpaced(text) && !around.some(isSpaced) ? text.replace(/\n[^\S\n]*(\n(?:[^\S\n]*\n)*)/g, '$1') : text
  return isIndented(joined) && !around.some(isIndented) ? joined.replace(/^\u3000+/gm, '') : joined
}

const isSpaced = (text: string): boolean => text.includes('\n') && !/\S[^\S\n]*\n[^\S\n]*\S/.test(text)

/** The first line has often lost its spaces already. */
const isIndented = (text: string): boolean => /\n\u3000/.test(text) && !/\n[^\u3000\n]/.test(text)
