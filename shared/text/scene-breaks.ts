interface Paragraph {
  words: string
  /** The line breaks before it: with a blank line among them, a scene ends there. */
  gap: string
}

/**
 * A blank line in prose ends a scene. Language models set one between all paragraphs, or none: that says nothing, and the
 * scenes end where they did in the text that this one replaces. One with some blank lines is taken at its word. `whole` is
 * what the replaced text stands in, as far as that is known: an author may set a blank line between all paragraphs, too.
 */
export function keepSceneBreaks(written: string, replaced: string, whole?: string): string {
  const [next, old] = [paragraphsOf(written), paragraphsOf(replaced)]
  const breaks = countBreaks(next)
  if (breaks > 0 && breaks < next.length - 1) return written
  const around = paragraphsOf(whole ?? replaced)
  const usual = around.length > 2 && countBreaks(around) === around.length - 1 ? '\n\n' : '\n'
  for (const paragraph of next.slice(1)) paragraph.gap = usual
  let from = 1
  for (const [at, { gap }] of old.entries()) {
    if (at === 0 || !isBreak(gap)) continue
    let place: number | undefined = at
    if (old.length !== next.length) place = placeBetween(next, old[at - 1]!, old[at]!, from)
    // A passage that nobody knows again still has its scenes, as far down as they were. A whole text may have new ones.
    if (replaced !== whole) place ??= Math.max(from, Math.round((at / old.length) * next.length))
    if (place === undefined || place >= next.length) continue
    next[place]!.gap = gap
    from = place + 1
  }
  return next.map(({ gap, words }) => gap + words).join('')
}

const countBreaks = (paragraphs: readonly Paragraph[]): number =>
  paragraphs.slice(1).filter(({ gap }) => isBreak(gap)).length

const isBreak = (gap: string): boolean => gap.indexOf('\n') !== gap.lastIndexOf('\n')

function paragraphsOf(text: string): Paragraph[] {
  const paragraphs: Paragraph[] = []
  let gap = ''
  for (const [at, line] of text.split('\n').entries()) {
    if (at > 0) gap += '\n'
    if (line.trim() === '') gap += line
    else {
      paragraphs.push({ words: line, gap: paragraphs.length ? gap.replace(/[^\n]/g, '') : gap })
      gap = ''
    }
  }
  const last = paragraphs.at(-1)
  if (last) last.words += gap
  else paragraphs.push({ words: '', gap })
  return paragraphs
}

/** So much the paragraphs on both sides must have in common with those that were there, together. */
const LEAST_LIKENESS = 0.8

function placeBetween(
  paragraphs: readonly Paragraph[],
  above: Paragraph,
  below: Paragraph,
  from: number,
): number | undefined {
  let best: number | undefined
  let most = LEAST_LIKENESS
  for (let at = from; at < paragraphs.length; at++) {
    const likeness = likenessOf(paragraphs[at - 1]!, above) + likenessOf(paragraphs[at]!, below)
    if (likeness > most) [best, most] = [at, likeness]
  }
  return best
}

/** From 0 to 1, by the words that both have; in Chinese by the characters. */
function likenessOf(one: Paragraph, other: Paragraph): number {
  const [words, others] = [wordsOf(one), wordsOf(other)]
  const shared = [...words].filter((word) => others.has(word)).length
  return (2 * shared) / Math.max(1, words.size + others.size)
}

const wordsOf = ({ words }: Paragraph): ReadonlySet<string> =>
  new Set(words.toLowerCase().match(/[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}]|[\p{L}\p{M}\p{N}]+/gu))
