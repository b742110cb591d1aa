import type { RewriteSource } from './rewrites.ts'

const LINE_END = /\s*\n\s*/g

/** A version as it will stand in the chapter: line by line, as far in as the passage whose place it takes. */
export function fitVersion(
  text: string,
  { passage, beforeContext }: Pick<RewriteSource, 'passage' | 'beforeContext'>,
): string {
  const line = (beforeContext.split('\n').at(-1) ?? '') + passage.text
  const [indent] = /^\s*/.exec(line)!
  return text.trim().replaceAll(LINE_END, `\n${indent}`)
}
