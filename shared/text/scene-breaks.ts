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
  const habit = smallestGap(next)
  const hasScenes = next.slice(1).some(({ gap }) => gap.length > habit)
  if (habit === 1 ? hasScenes : isOneAdded(next, old)) return written
  const around = whole === undefined ? old : paragraphsOf(whole)
  const usual = '\n'.repeat(around.length > 2 ? smallestGap(around) : 1)
  const ends = hasScenes
    ? new Map(next.flatMap(({ gap }, at) => (at > 0 && gap.length > habit ? [[at, `${usual}\n`]] : [])))
    : endsOfScenes(next, old, {
        usual,
        mayGo: habit === 1 && replaced === whole && next.length !== old.length,
      })
  return next.map(({ gap, words }, at) => (at === 0 ? gap : (ends.get(at) ?? usual)) + words).join('')
}

/** Whether its blank lines end scenes, rather than every paragraph. */
export function hasSceneBreaks(text: string): boolean {
  const paragraphs = paragraphsOf(text)
  return paragraphs.length === 2 || smallestGap(paragraphs) === 1
}

const smallestGap = (paragraphs: readonly Paragraph[]): number =>
  paragraphs.slice(1).reduce((least, { gap }) => Math.min(least, gap.length), Infinity)

/** A single new paragraph beside those that stay shows no habit, so the blank lines around it are meant. */
function isOneAdded(next: readonly Paragraph[], old: readonly Paragraph[]): boolean {
  if (next.length !== old.length + 1) return false
  const known = new Set(old.map(({ words }) => words.trim()))
  const isNew = next.map(({ words }) => !known.has(words.trim()))
  return isNew.every((one, at) => at === 0 || one !== isNew[at - 1])
}

/** So much the paragraphs on both sides must have in common with those that were there, together. */
const LEAST_LIKENESS = 0.6

/**
 * The gaps that end scenes in the new text, by the paragraph below: between those that are most like the ones that were there.
 * A place that nobody knows again is as far down as it was, or gone where it `mayGo`.
 */
function endsOfScenes(
  next: readonly Paragraph[],
  old: readonly Paragraph[],
  { usual, mayGo }: { usual: string; mayGo: boolean },
): ReadonlyMap<number, string> {
  const ends = new Map<number, string>()
  const [words, oldWords] = [next.map(wordsOf), old.map(wordsOf)]
  let from = 0
  for (const [at, { gap }] of old.entries()) {
    if (at === 0 || gap.length <= usual.length) continue
    let [place, likeness, most] = [0, 0, -Infinity]
    // Behind the last paragraph and before the first one ends what has lost its neighbour.
    for (let there = from; there <= next.length; there++) {
      const like = likenessOf(words[there - 1], oldWords[at - 1]!) + likenessOf(words[there], oldWords[at]!)
      const worth = like - Math.abs(there / next.length - at / old.length)
      if (worth > most) [place, likeness, most] = [there, like, worth]
    }
    if (likeness < LEAST_LIKENESS) {
      if (mayGo) continue
      place = Math.max(from, Math.round((at / old.length) * next.length))
    }
    ends.set(place, gap)
    from = place
  }
  return ends
}

/** From 0 to 1, by the words that both have; in Chinese by the characters. */
function likenessOf(one: ReadonlySet<string> | undefined, other: ReadonlySet<string>): number {
  if (!one) return 0
  let shared = 0
  for (const word of one) if (other.has(word)) shared++
  return (2 * shared) / Math.max(1, one.size + other.size)
}

const wordsOf = ({ words }: Paragraph): ReadonlySet<string> =>
  new Set(words.toLowerCase().match(/[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}]|[\p{L}\p{M}\p{N}]+/gu))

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
