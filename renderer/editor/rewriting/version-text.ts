import type { RewriteSource } from './rewrites.ts'

const LINE_END = /\s*\n\s*/g

/** A version as it will stand in the chapter: line by line, as far in as the passage whose place it takes, and with its scenes. */
export function fitVersion(
  text: string,
  { passage, beforeContext }: Pick<RewriteSource, 'passage' | 'beforeContext'>,
): string {
  const line = (beforeContext.split('\n').at(-1) ?? '') + passage.text
  const [indent] = /^\s*/.exec(line)!
  const version = text.trim()
  const scenes = findSceneBreaks(version, passage.text)
  let at = 0
  return version.replaceAll(LINE_END, () => (scenes[at++] ? `\n\n${indent}` : `\n${indent}`))
}

/** For each line end of a version whether scenes part there. */
function findSceneBreaks(version: string, passage: string): boolean[] {
  const [own, old] = [findBlankLines(version), findBlankLines(passage)]
  const none = own.map(() => false)
  if (!old.includes(true)) return none
  if (own.includes(true) && own.includes(false)) return own
  // Models set a blank line between all paragraphs, or none. The breaks stay as far down as they were.
  for (const [above, isBlank] of old.entries()) {
    const at = Math.round(((above + 1) / (old.length + 1)) * (own.length + 1)) - 1
    if (isBlank && own.length > 0) none[Math.min(Math.max(at, 0), own.length - 1)] = true
  }
  return none
}

const findBlankLines = (text: string): boolean[] =>
  Array.from(text.matchAll(LINE_END), ([end]) => end.split('\n').length > 2)
