/*
 * Sets people on an ellipse and joins those who share paragraphs by curves, with the same pairs as
 * rows of a table. The ties decide who appears: they are summed for each person, those without
 * ties drop out, and the most connected remain. A tie is drawn only where both its ends have a
 * place. With fewer than two people there is no figure, which also covers statistics without ties.
 */
import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { entitiesOf } from './named.ts'
import { ReportFigure } from './report-figure.tsx'

/** More names than these run into each other. */
const MOST_PEOPLE = 16
const WIDTH = 640
const HEIGHT = 240
const CENTRE = { x: WIDTH / 2, y: HEIGHT / 2 }

/** Who stands with whom in a paragraph: the thicker a line, the more often. */
export function CastNetwork({ snapshot }: { snapshot: MarkdownReport }) {
  const { t } = useTranslation()
  const { ties = [] } = snapshot.statistics
  const tiedTo = (name: string) =>
    ties.reduce((sum, { a, b, paragraphs }) => (a === name || b === name ? sum + paragraphs : sum), 0)
  const people = entitiesOf(snapshot, 'cast')
  const most = new Set(
    people
      .map(({ name }) => ({ name, count: tiedTo(name) }))
      .filter(({ count }) => count > 0)
      .sort((one, other) => other.count - one.count)
      .slice(0, MOST_PEOPLE)
      .map(({ name }) => name),
  )
  // Filtered from `people` again, so that the order round the ellipse is that of the cast and not
  // that of the sums.
  const shown = people.filter(({ name }) => most.has(name))
  if (shown.length < 2) return null

  const places = new Map(
    shown.map(({ name }, at) => {
      // Begins at the top and runs clockwise, since y grows downwards: of four people, the second
      // gets angle 0 and stands at the right.
      const angle = (2 * Math.PI * at) / shown.length - Math.PI / 2
      return [name, { x: CENTRE.x + 132 * Math.cos(angle), y: CENTRE.y + 92 * Math.sin(angle) }]
    }),
  )
  const lines = ties.flatMap(({ a, b, paragraphs }) => {
    const [from, to] = [places.get(a), places.get(b)]
    return from && to ? { from, to, names: [a, b], paragraphs } : []
  })
  // The measure for the widths: with a strongest tie of 20, one of 5 paragraphs is 0.75 + 35 / 20
  // = 2.5 wide, and the strongest itself 7.75. Without lines it is -Infinity, but then no width is
  // computed.
  const strongest = Math.max(...lines.map(({ paragraphs }) => paragraphs))
  return (
    <ReportFigure
      title={t('reportReader.figure.network')}
      table={{
        head: [
          t('reportReader.figure.person'),
          t('reportReader.figure.person'),
          t('reportReader.figure.shared'),
        ],
        rows: lines.map(({ names: [a = '', b = ''], paragraphs }) => [a, b, paragraphs]),
      }}
    >
      <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} className="cast-network" aria-hidden="true">
        {lines.map(({ from, to, names, paragraphs }) => (
          <path
            key={names.join(' ')}
            d={`M${from.x} ${from.y}Q${CENTRE.x} ${CENTRE.y} ${to.x} ${to.y}`}
            strokeWidth={0.75 + (7 * paragraphs) / strongest}
          />
        ))}
        {shown.map(({ name }) => {
          const { x, y } = places.get(name)!
          // Names near the vertical axis are centred above or below their point. The others run
          // outwards, away from the curves, which bend towards the centre.
          const side = Math.abs(x - CENTRE.x) < 20 ? 'middle' : x > CENTRE.x ? 'start' : 'end'
          const beside = { start: 10, middle: 0, end: -10 }[side]
          const above = side === 'middle' ? (y < CENTRE.y ? -10 : 20) : 4
          return (
            <g key={name}>
              <circle cx={x} cy={y} r={4} />
              <text x={x + beside} y={y + above} textAnchor={side}>
                {name}
              </text>
            </g>
          )
        })}
      </svg>
    </ReportFigure>
  )
}
