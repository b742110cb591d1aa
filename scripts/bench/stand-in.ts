import type { QuillVaneApi } from '../../bridge/api.ts'

type Answers = {
  [Member in keyof QuillVaneApi]?: QuillVaneApi[Member] extends (...input: never) => unknown
    ? QuillVaneApi[Member]
    : Partial<QuillVaneApi[Member]>
}

/**
 * Stands in for the bridge, which is there before any of a page's own code. It answers at once, so that only the page's
 * work is measured. Like the main process, it refuses a request that nobody answers.
 */
export function standIn(answers: Answers): void {
  const refuse = async () => {
    throw new Error('Nobody answers this')
  }
  const withDefaults = (members: object): object =>
    new Proxy(members, {
      get: (known, member: string) =>
        Reflect.get(known, member) ?? (member.startsWith('on') ? () => () => {} : refuse),
    })
  const groups = { attachments: {}, assistantImages: {}, voice: {}, tts: {}, ...answers }
  const quillVane = Object.entries(groups).map(([member, answer]) => [
    member,
    typeof answer === 'object' ? withDefaults(answer) : answer,
  ])
  Object.assign(window, { quillVane: withDefaults(Object.fromEntries(quillVane)) })
}
