import { useRef } from 'react'
import {
  ASSISTANT_RAIL,
  MINIMUM_MAIN_WIDTH,
  PaneResizeHandle,
  usePanelResize,
  usePaneWidthsStore,
  useTranslation,
} from '../../shell/index.ts'

/** At the pane's leading edge. The pane may grow while the page beside it keeps its minimum. */
export function AiAssistantResizeHandle() {
  const { t } = useTranslation()
  const place = useRef<HTMLDivElement>(null)
  const column = () => place.current?.parentElement ?? null
  /** It places all columns, and knows how wide this one is. */
  const frame = () => column()?.parentElement
  const { assistantRailWidth, setAssistantRailWidth } = usePaneWidthsStore()
  const getWidth = () => column()?.getBoundingClientRect().width ?? assistantRailWidth
  const getBounds = () => {
    const { min, max } = ASSISTANT_RAIL
    const main = document.querySelector('[data-app-main-scroll-container]')?.clientWidth ?? 0
    return { min, max: Math.max(min, Math.min(max, getWidth() + main - MINIMUM_MAIN_WIDTH)) }
  }
  const resize = usePanelResize({
    getWidth,
    getBounds,
    direction: -1,
    onPreview: (width) => frame()?.style.setProperty('--assistant-rail-width', `${width}px`),
    onCommit: setAssistantRailWidth,
    onPreviewEnd: () => frame()?.style.removeProperty('--assistant-rail-width'),
  })
  return (
    <div ref={place} className="absolute inset-y-0 start-0 w-0">
      <PaneResizeHandle
        label={t('ai.assistant.resizeAssistantPanel')}
        edge="start"
        width={assistantRailWidth}
        limits={ASSISTANT_RAIL}
        resize={resize}
      />
    </div>
  )
}
