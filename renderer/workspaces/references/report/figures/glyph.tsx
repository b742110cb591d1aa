/*
 * Draws one small sign centred on a given point, as a character where the table has one and as an
 * SVG shape otherwise, for use in a chart row and in a legend alike.
 */
import type { ReportBeat, ReportParagraphForm } from '../../../../../shared/research/index.ts'

export type GlyphName = ReportBeat | ReportParagraphForm

const AS_TEXT: Partial<Record<GlyphName, string>> = {
  dialogue: '”',
  question: '?',
  exclaim: '!',
  ellipsis: '…',
  statement: '·',
}

/** What happens in a chapter, or how it ends. */
export function Glyph({ glyph, x, y }: { glyph: GlyphName; x: number; y: number }) {
  const text = AS_TEXT[glyph]
  if (text)
    return (
      <text x={x} y={y + 4} textAnchor="middle">
        {text}
      </text>
    )
  // Reaches 5 px from the centre on each side, which still fits the legend's 12 px box.
  if (glyph === 'payoff') return <path className="solid" d={`M${x} ${y - 5}l5 5l-5 5l-5 -5z`} />
  if (glyph === 'rise') return <path d={`M${x} ${y - 5}l5 9h-10z`} />
  if (glyph === 'twist') return <path d={`M${x - 4} ${y - 4}l8 8m0 -8l-8 8`} />
  if (glyph === 'breather') return <circle className="solid" cx={x} cy={y} r={2.5} />
  // Whatever has no case above ends here, `setup` among them.
  return <circle cx={x} cy={y} r={4} />
}

/** The same in a legend. */
export const LegendGlyph = ({ glyph }: { glyph: GlyphName }) => (
  <svg className="report-glyphs" viewBox="0 0 12 12" width={12} height={12} aria-hidden="true">
    <Glyph glyph={glyph} x={6} y={6} />
  </svg>
)
