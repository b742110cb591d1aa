import { withoutThoughts } from '../../models/index.ts'

export const ASSISTANT_SESSION_TITLE_MAX_CODE_POINTS = 40

/** What a model has answered, as a title; empty when it is none. */
export const cleanGeneratedTitle = (answer: string): string => {
  const [line = ''] = withoutThoughts(answer).trim().split('\n')
  const title = stripPresentationMarkers(line).replace(/[。.]$/, '')
  return Array.from(title.trim().replaceAll(/\s+/g, ' '))
    .slice(0, ASSISTANT_SESSION_TITLE_MAX_CODE_POINTS)
    .join('')
    .trim()
}

const BLOCK = /^\s*(?:#{1,6}\s+|[-*+]\s+|>\s*|`{3,}\s*)/
const EMPHASIS = /^(?:\*\*|__|[*_`])+|(?:\*\*|__|[*_`])+$/g
const PAIRS: Record<string, string> = {
  '「': '」',
  '『': '』',
  '《': '》',
  '（': '）',
  '“': '”',
  '‘': '’',
  '"': '"',
  "'": "'",
  '(': ')',
  '[': ']',
  '<': '>',
  '{': '}',
}

/** Models dress titles up. Quotes go only where they hold the whole: 《长夜》与《城墙》 stays. */
export function stripPresentationMarkers(value: string): string {
  let text = value.trim()
  for (let pass = 0; pass < 3; pass++) {
    const before = text
    text = text.replace(BLOCK, '').replaceAll(EMPHASIS, '').trim()
    const close = PAIRS[text[0] ?? '']
    if (close && text.length > 1 && text.indexOf(close, 1) === text.length - 1)
      text = text.slice(1, -1).trim()
    if (text === before) break
  }
  return text
}

const GREETINGS = {
  Greeting: ['hi', 'hello', 'hey', 'hiya', 'howdy', 'yo', 'goodmorning', 'goodafternoon', 'goodevening'],
  打招呼: ['你好', '您好', '嗨', '哈喽', '哈啰', '早上好', '下午好', '晚上好'],
}

/** The title of a conversation that began with nothing but a greeting; no model need be asked. */
export function classifyTrivialAssistantSessionTitle(message: string): string | null {
  const words = message
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/[\p{P}\p{S}\s]/gu, '')
  return Object.entries(GREETINGS).find(([, greetings]) => greetings.includes(words))?.[0] ?? null
}
