import type { NarrativeLanguage } from '../../runtime/index.ts'

/** Why a chapter can't be settled this way. Nothing was written; the message tells a model what to mend. */
export class ChapterStorySyncError extends Error {
  override readonly name = 'ChapterStorySyncError'

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

export const syncRefusal = (code: string, message: string): ChapterStorySyncError =>
  new ChapterStorySyncError(code, message)

export type StoryObjectKind = 'asset' | 'event' | 'claim' | 'plotline' | 'promise'

/** How refusals call an object. Whoever speaks to a model adds the handle under which that knows it. */
export type NameOf = (kind: StoryObjectKind, id: string, name: string) => string

/** Refusals speak Chinese with whoever speaks it with the assistant, and English with all others. */
export const tell = (
  { language }: { language: NarrativeLanguage },
  chinese: string,
  english: string,
): string => (language === 'zh-CN' ? chinese : english)

/** Of one item of a changeset, by its place there. */
export const refuseItem = (
  speaker: { language: NarrativeLanguage },
  code: string,
  label: string,
  chinese: string,
  english: string,
): ChapterStorySyncError => syncRefusal(code, tell(speaker, `${label}：${chinese}`, `${label}: ${english}`))

const MAX_LISTED_OMISSIONS = 12
const OMISSION_LIST_BUDGET = 600

/** As many of these as fit, and how many more there are. */
export function renderOmissions(speaker: { language: NarrativeLanguage }, labels: readonly string[]): string {
  const shown: string[] = []
  let length = 0
  for (const label of labels.slice(0, MAX_LISTED_OMISSIONS)) {
    length += label.length + (shown.length ? 1 : 0)
    if (length > OMISSION_LIST_BUDGET) break
    shown.push(label)
  }
  if (!shown.length && labels.length) return labels[0]!.slice(0, OMISSION_LIST_BUDGET)
  const rest = labels.length - shown.length
  return (
    shown.join(tell(speaker, '、', ', ')) +
    (rest ? tell(speaker, `…另 ${rest} 条`, ` … and ${rest} more`) : '')
  )
}
