/*
 * Ranks the pages of the guide for a query and cuts an excerpt from each. Query and page texts are
 * folded first, and folding keeps every length, so a place found in the folded content also fits
 * the original.
 */
import type { GuidePage } from './pages.ts'

const SNIPPET_BEFORE = 60
const SNIPPET_LENGTH = 300

/** Pages that have something of the query, the best first. */
export function searchProductGuide(
  pages: readonly GuidePage[],
  query: string,
  locale: string,
): { page: GuidePage; snippet: string }[] {
  const whole = folded(query.trim())
  const words = new Intl.Segmenter(locale, { granularity: 'word' }).segment(whole)
  // The segmenter also finds words where no spaces stand, as in Chinese; the Set lets a repeated
  // word count once.
  const terms = [...new Set([...words].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment))]
  return pages
    .map((page) => {
      const [title, intro, content] = [folded(page.title), folded(page.intro), folded(page.content)]
      // For "daily goal", a page titled "Your daily word goal" gets nothing for the whole phrase,
      // but 12 for each word.
      let score = (title.includes(whole) ? 100 : 0) + (intro.includes(whole) ? 30 : 0)
      for (const term of terms)
        score +=
          (title.includes(term) ? 12 : 0) + (intro.includes(term) ? 4 : 0) + (content.includes(term) ? 1 : 0)
      const places = terms.map((term) => content.indexOf(term)).filter((place) => place >= 0)
      // A first hit at 200 starts the excerpt at 140, one at 20 starts it at 0.
      const start = places.length ? Math.max(0, Math.min(...places) - SNIPPET_BEFORE) : 0
      return { page, score, snippet: page.content.slice(start, start + SNIPPET_LENGTH) }
    })
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || (one.page.path < other.page.path ? -1 : 1))
}

/** Without accents and capitals, and every character at its place: the snippet is cut from the page's own text. */
const folded = (text: string): string => {
  return text.replace(/[^\0-\x7F]|[A-Z]/g, (character) => {
    const plain = character.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase()
    // The ligature "ﬁ" would become two letters and shift what follows, so it stays.
    return plain.length === character.length ? plain : character
  })
}
