/** Each has its look in `report.css`. All reports that lie open share them. */
type ReportHighlight = 'report-note' | 'report-note-active' | 'report-draft'

/** Marks passages until the result is called. */
export function markRanges(name: ReportHighlight, ranges: readonly Range[]): () => void {
  // Browsers without marks show a passage once it is opened.
  if (!('highlights' in CSS)) return () => {}
  const highlight = CSS.highlights.get(name) ?? new Highlight()
  CSS.highlights.set(name, highlight)
  for (const range of ranges) highlight.add(range)
  return () => {
    for (const range of ranges) highlight.delete(range)
  }
}
