const OPEN = '<think>'
const CLOSE = '</think>'

/**
 * Some servers leave what a model thinks in its text, between tags. Splits a text that begins with one, however its pieces
 * are cut; what could still become a tag waits for the next piece.
 */
export function createThoughtSplitter(): (
  piece: string,
  isLast: boolean,
) => { thought: string; said: string } {
  let state: 'undecided' | 'thinking' | 'pausing' | 'speaking' = 'undecided'
  let held = ''
  return (piece, isLast) => {
    let thought = ''
    held += piece
    if (state === 'undecided') {
      const begun = held.trimStart()
      if (begun.startsWith(OPEN)) {
        state = 'thinking'
        held = begun.slice(OPEN.length)
      } else if (isLast || !OPEN.startsWith(begun)) state = 'speaking'
    }
    if (state === 'thinking') {
      const end = held.indexOf(CLOSE)
      const until = end >= 0 ? end : held.length - (isLast ? 0 : heldBack(held))
      thought = held.slice(0, until)
      held = held.slice(end >= 0 ? end + CLOSE.length : until)
      if (end >= 0) state = 'pausing'
    }
    if (state === 'pausing') {
      held = held.trimStart()
      if (held) state = 'speaking'
    }
    if (state !== 'speaking') return { thought, said: '' }
    const said = held
    held = ''
    return { thought, said }
  }
}

/** How much of the end may be the beginning of the closing tag. */
function heldBack(text: string): number {
  const from = text.lastIndexOf('<')
  return from >= 0 && CLOSE.startsWith(text.slice(from)) ? text.length - from : 0
}

/** For texts of which only the end counts. Some servers swallow the first tag. */
export const withoutThoughts = (text: string): string => text.split(CLOSE).at(-1)!
