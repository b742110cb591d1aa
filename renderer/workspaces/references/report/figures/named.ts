import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import type { Translate } from '../../../../shell/index.ts'
import { chapterName } from '../panels/coverage.ts'
import type { MeasuredChapter } from './chapter-axis.ts'

type Entity = NonNullable<MarkdownReport['statistics']['entities']>[number]

export const namedChapter = (chapter: MeasuredChapter, t: Translate): string =>
  [t('reportReader.chapterUnit', { number: chapter.ordinal + 1 }), chapterName(chapter.title)]
    .filter(Boolean)
    .join(' · ')

/** In the order in which a reader meets them. */
export function entitiesOf(snapshot: MarkdownReport, kind: Entity['kind']): Entity[] {
  const placeOf = ({ first }: Entity) => (first ? first.unit + first.at / 2 : Number.POSITIVE_INFINITY)
  return (snapshot.statistics.entities ?? [])
    .filter((entity) => entity.kind === kind)
    .toSorted((one, other) => placeOf(one) - placeOf(other) || 0)
}
