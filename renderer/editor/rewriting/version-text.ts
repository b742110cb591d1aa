import { hasSameWords, keepSceneBreaks, withMarksOf } from '../../../shared/text/index.ts'
import type { RewriteSource } from './rewrites.ts'

/** A version as it will stand in the chapter: line by line, as far in as the passage whose place it takes, with its scenes and signs. */
export function fitVersion(
  text: string,
  { passage, beforeContext }: Pick<RewriteSource, 'passage' | 'beforeContext'>,
): string {
  const line = (beforeContext.split('\n').at(-1) ?? '') + passage.text
  const [indent] = /^\s*/.exec(line)!
  const set = hasSameWords(text, passage.text) ? text : withMarksOf(text, beforeContext + passage.text)
  const version = set.trim().replaceAll(/\s*\n\s*/g, (end) => (end.split('\n').length > 2 ? '\n\n' : '\n'))
  return keepSceneBreaks(version, passage.text).replaceAll(/\n+/g, (end) => end + indent)
}
