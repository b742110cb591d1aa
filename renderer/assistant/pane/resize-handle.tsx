import {
  ASSISTANT_RAIL,
  MINIMUM_MAIN_WIDTH,
  PaneResizeHandle,
  previewWidth,
  usePaneWidthsStore,
  useTranslation,
} from '../../shell/index.ts'

/** At the pane's leading edge. The pane may grow while the page beside it keeps its minimum. */
export function AiAssistantResizeHandle() {
  const { t } = useTranslation()
  const { assistantRailWidth, setAssistantRailWidth } = usePaneWidthsStore()
  const page = () => document.querySelector('[data-app-main-scroll-container]')
  return (
    <PaneResizeHandle
      label={t('ai.assistant.resizeAssistantPanel')}
      edge="start"
      width={assistantRailWidth}
      limits={ASSISTANT_RAIL}
      getRoom={(width) => width + (page()?.clientWidth ?? 0) - MINIMUM_MAIN_WIDTH}
      // What places the page knows how wide this column beside it is.
      onPreview={(width) => previewWidth(page()?.parentElement, '--assistant-rail-width', width)}
      onResize={setAssistantRailWidth}
    />
  )
}
