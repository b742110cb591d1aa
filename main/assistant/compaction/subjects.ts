import { asObject, parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import type { NeutralToolCall } from '../record/index.ts'

const MAX_REFS = 8
const MAX_WANTED = 6
const WANTED_LENGTH = 60

/** By what the model knows the objects of a result: their handles, or their names. */
export function refsOf(result: unknown): string[] {
  const refs = new Set<string>()
  const walk = (value: unknown, depth: number): void => {
    if (typeof value !== 'object' || value === null || depth > 4 || refs.size >= MAX_REFS) return
    const { ref, subagentId, locator } = value as Record<string, unknown>
    const handle = ref ?? subagentId
    const name = asObject(locator)?.name
    if (typeof handle === 'string') refs.add(handle)
    else if (typeof name === 'string') refs.add(JSON.stringify(name))
    for (const member of Object.values(value)) walk(member, depth + 1)
  }
  const whole = asObject(result)
  walk(whole?.modelView ?? result, 0)
  const titles = Array.isArray(whole?.artifactRefs)
    ? whole.artifactRefs.map((one) => asObject(one)?.title)
    : []
  for (const title of titles) if (typeof title === 'string' && title) refs.add(JSON.stringify(title))
  return [...refs].slice(0, MAX_REFS)
}

/** What a call has asked for, without the marks around it. Of a long text its beginning says which one it was. */
export function wantedBy({ argsText }: NeutralToolCall): string[] {
  const wanted: string[] = []
  const walk = (value: unknown): void => {
    if (typeof value === 'string' && value.trim())
      wanted.push(cutText(value.trim().replaceAll(/\s+/g, ' '), WANTED_LENGTH))
    else if (typeof value === 'number') wanted.push(String(value))
    else if (typeof value === 'object' && value !== null) Object.values(value).forEach(walk)
  }
  walk(parseToolArgsJson(argsText).value)
  return wanted.slice(0, MAX_WANTED)
}
