import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { useAiAssistantStore } from '../../../../assistant/index.ts'

/** Puts a request into the assistant's message field, which points at the chapter. Only the author sends it. */
export function askAboutChapter(
  { id, projectId, title, orderIndex }: Pick<OpenChapter, 'id' | 'projectId' | 'title' | 'orderIndex'>,
  request: string,
): void {
  const reference = { type: 'chapter', projectId, chapterId: id, label: title, orderIndex } as const
  useAiAssistantStore.getState().openAssistantWithComposerPrefill(request, { references: [reference] })
}
