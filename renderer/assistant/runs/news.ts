import type { CustomEventName, CustomEvents } from '../../../shared/assistant/custom-events.ts'
import { useAppStore } from '../../shell/index.ts'
import { receiveWebFetchProgress } from './fetch-progress.ts'

type Receivers = { [Name in CustomEventName]?: (value: CustomEvents[Name]) => void }

/** Who is told what tools say while they work. They hear it with the pane closed, too. */
const RECEIVERS: Receivers = {
  'chapter-content-written': ({ chapterId }) => useAppStore.getState().notifyChapterContentWritten(chapterId),
  'web-fetch-progress': receiveWebFetchProgress,
}

export const passNewsOn = (name: CustomEventName, value: unknown): void => RECEIVERS[name]?.(value as never)
