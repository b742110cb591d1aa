import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import { chapterName, type Translate } from '../../../../shell/index.ts'
import type { MeasuredChapter } from './chapter-axis.ts'

type Entity = NonNullable<MarkdownReport['statistics']['entities']>[number]

export const namedChapter = (
  { ordinal, title }: Pick<MeasuredChapter, 'ordinal' | 'title'>,
  t: Translate,
): string => chapterName({ orderIndex: ordinal + 1, title }, t)

/** In the order in which a reader meets them. */
export function entitiesOf(snapshot: MarkdownReport, kind: Entity['kind']): Entity[] {
  const placeOf = ({ first }: Entity) => (first ? first.unit + first.at / 2 : Number.POSITIVE_INFINITY)
  return (snapshot.statistics.entities ?? [])
    .filter((entity) => entity.kind === kind)
    .toSorted((one, other) => placeOf(one) - placeOf(other) || 0)
}
