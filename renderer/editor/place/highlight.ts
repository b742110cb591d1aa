/**
 * Draws a mark over stretches of the page, in place of the one that had this name. Marks never touch the
 * document: nothing of them is saved or undone.
 */
export function installHighlight(name: string, ranges: readonly Range[], priority = 0): void {
  const highlight = new Highlight(...ranges)
  highlight.priority = priority
  CSS.highlights.set(name, highlight)
}

export function clearHighlight(name: string): void {
  CSS.highlights.delete(name)
}
