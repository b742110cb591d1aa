/*
 * Checks how the Markdown of a report section is cut up, and how the report's title and chapter
 * coverage are read. The tests begin with the outline of a single section, go on to splitting off
 * its lead and tips, and then run `reportStructure`, which builds on both. Plain strings and small
 * objects are the only input, so nothing is rendered.
 */
import { expect, test } from 'vitest'
import type { ResearchReportSnapshot } from '../../../../../shared/research/index.ts'
import { coverageCells } from '../panels/coverage.ts'
import { reportAngle } from '../report-title.ts'
import { reportSectionOutline, reportTips, splitReportLead } from './outline.ts'
import { reportStructure } from './report-structure.ts'

// A bold paragraph standing alone is promoted to thesis and leaves the body. Bold on just part of
// a sentence, as in `**She** waits.`, still yields a thesis, but the body keeps its text.
test.each([
  ['**She waits.**\n\nNot long.', { thesis: 'She waits.', promoted: true, body: 'Not long.' }],
  ['**她在等。**[^1]\n\n不久。\n\n[^1]: 三年。', { thesis: '她在等。', promoted: true, body: '不久。' }],
  ['**She** waits. Not long.', { thesis: 'She waits.', promoted: false, body: '**She** waits. Not long.' }],
  ['- a\n\nMr. Hobb[^1] waits. So?\n\n[^1]: Here.', { thesis: 'Mr. Hobb waits.', promoted: false }],
  [
    '> [!IMPORTANT]\n> **She waits.**\n>\n> For him.\n\nNot long.',
    { thesis: 'She waits.', promoted: true, dek: 'For him.', body: 'Not long.' },
  ],
  ['```\n[^1]: code\n```', { promoted: false, body: '```\n[^1]: code\n```' }],
  ['[Chapter 3]: the letter arrives.', { promoted: false, body: '[Chapter 3]: the letter arrives.' }],
  ['**So.**\n\nShe waits.\n\n[^1]: A note\nin two lines.', { promoted: true, body: 'She waits.' }],
])('what a section says is cut out of %j', (markdown, outline) => {
  // `toMatchObject` ignores keys that a row leaves out, so the row with Mr. Hobb says nothing
  // about its body.
  expect(reportSectionOutline(markdown)).toMatchObject(outline)
})

test('a part that is shown elsewhere takes its footnotes along', () => {
  const markdown =
    'She waits.[^1]\n\n- For him\n\n> [!TIP]\n> Let her wait.[^2]\n\n[^1]: Long.\n\n    Very.\n[^2]: How?'
  const { lead, rest } = splitReportLead(markdown)
  // The lead refers only to `[^1]`, yet `[^2]` comes along: the notes are taken over as a whole.
  expect(lead).toBe('She waits.[^1]\n\n- For him\n\n[^1]: Long.\n\n    Very.\n[^2]: How?')
  expect(rest).toMatch(/^> \[!TIP\]\n> Let her wait/)
  expect(reportTips(markdown)).toEqual(['Let her wait.[^2]\n\n[^1]: Long.\n\n    Very.\n[^2]: How?'])
})

test('an introduction of mere paragraphs stands in the hero, and leaves no section behind', () => {
  const snapshot = { version: 4, positioning: 'For you.', plot: 'It turns.', metadata: { genre: 'Sea' } }
  // The opening is not promoted, so the hero's thesis falls back to the genre, "Sea".
  expect(reportStructure(snapshot as unknown as ResearchReportSnapshot)).toMatchObject({
    hero: { thesis: 'Sea', lead: 'For you.' },
    bodies: { positioning: '', plot: 'It turns.' },
    sections: [{ number: '01' }, { key: 'plot', number: '02', thesis: 'It turns.' }],
  })
})

test.each([
  ['Emma · 2026-12-30 16:40:12.000 UTC', undefined],
  ['Emma：总是她错 · 2026-12-30 16:40:12.000 UTC (2)', '总是她错'],
  ['《Emma》：总是她错', '总是她错'],
  ['Emma’s errors', 'Emma’s errors'],
  ['Emma: Deconstruction Report', undefined],
])('what %j says of "Emma"', (title, angle) => expect(reportAngle(title, 'Emma')).toBe(angle))

test.each([
  [300, 10, undefined, 21, true],
  [50, 10, undefined, 50, false],
  [0, 5, 5, 5, false],
  [200, 0, undefined, 11, true],
  [1000, 1000, undefined, 1000, false],
])(
  'of %i chapters, %i of them read, a row shows what it can',
  (knownChapters, read, readPages, shown, more) => {
    // Only the chapter with ordinal 0 is incomplete, which is why the first cell must be "partial"
    // once anything is read.
    const chapters = Array.from({ length: read }, (_, ordinal) => ({
      ordinal,
      title: '',
      complete: ordinal > 0,
    }))
    const { cells, hasMore } = coverageCells({ knownChapters, catalogComplete: true, readPages }, chapters)
    expect([cells.length, hasMore]).toEqual([shown, more])
    expect(cells[0]!.state).toBe(read > 0 ? 'partial' : 'unread')
  },
)
