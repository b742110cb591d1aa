import { chapterNumbers, type MarkdownReport } from '../../../../../shared/research/index.ts'
import { chapterName, type Translate } from '../../../../shell/index.ts'
import type { MeasuredChapter } from './chapter-axis.ts'

type Entity = NonNullable<MarkdownReport['statistics']['entities']>[number]
type Chapters = readonly Pick<MeasuredChapter, 'ordinal' | 'title' | 'number'>[]

const numbers = new WeakMap<Chapters, ReturnType<typeof chapterNumbers>>()

/** Worked out once for all figures of a report. */
export function numbersOf(chapters: Chapters): ReturnType<typeof chapterNumbers> {
  let known = numbers.get(chapters)
  if (!known) numbers.set(chapters, (known = chapterNumbers(chapters)))
  return known
}

/** As readers know it; a title page has no number. */
export function namedChapter(
  { ordinal, title = '' }: { ordinal: number; title?: string },
  chapters: Chapters,
  t: Translate,
): string {
  const number = numbersOf(chapters)(ordinal)
  return number === null ? title : chapterName({ orderIndex: number, title }, t)
}

/** In the order in which a reader meets them. */
export function entitiesOf(snapshot: MarkdownReport, kind: Entity['kind']): Entity[] {
  const placeOf = ({ first }: Entity) => (first ? first.unit + first.at / 2 : Number.POSITIVE_INFINITY)
  return (snapshot.statistics.entities ?? [])
    .filter((entity) => entity.kind === kind)
    .toSorted((one, other) => placeOf(one) - placeOf(other) || 0)
}
