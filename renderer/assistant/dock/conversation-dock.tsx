/*
 * Puts a resizable dock column beside the conversation, and decides whether there may be one at
 * all. `useCanOpenDock` weighs content against room, and `ConversationDock` adds the folded state
 * from the dock store: if either speaks against it, nothing is rendered. The stored width reaches
 * the column as a CSS variable. A drag goes to a second variable, which the class prefers to the
 * first, and `onResize` hands the result to the store.
 */
import { type CSSProperties, useRef } from 'react'
import {
  DOCK,
  PaneResizeHandle,
  previewWidth,
  useMainContentWidth,
  usePaneWidthsStore,
  useTranslation,
} from '../../shell/index.ts'
import { NovelLanguage } from '../cards/index.ts'
import { NovelDock } from './novel-dock.tsx'
import { useDockStore, useDockTabs } from './tabs/dock-store.ts'

/** What the conversation keeps for itself. */
const MINIMUM_CONVERSATION_WIDTH = 400

/** Whether there is something to show beside the conversation, and room for it. */
export function useCanOpenDock(sessionId: string, hasNovel: boolean): boolean {
  const { tabs } = useDockTabs(sessionId)
  const hasRoom = useMainContentWidth((width) => width >= MINIMUM_CONVERSATION_WIDTH + DOCK.min)
  // A novel is enough without tabs, because the dock then shows its browser. Without a novel at
  // least one tab has to be open.
  return hasRoom && (hasNovel || tabs.length > 0)
}

interface ConversationDockProps {
  sessionId: string
  projectId: string | undefined
}

/** The column beside the conversation, unless the author has folded it away. */
export function ConversationDock({ sessionId, projectId }: ConversationDockProps) {
  const { t } = useTranslation()
  const isCollapsed = useDockStore((dock) => dock.isCollapsed)
  const canOpen = useCanOpenDock(sessionId, projectId !== undefined)
  const column = useRef<HTMLDivElement>(null)
  // The last of the hooks: they all stand before the early return, since React needs the same ones
  // in each render.
  const { dockWidth, setDockWidth } = usePaneWidthsStore()
  if (isCollapsed || !canOpen) return null
  // The 400px in the class repeats `MINIMUM_CONVERSATION_WIDTH`, so the two have to change
  // together. In a parent of 1000px the dock gets at most min(720, 600) = 600px; in one of 700px
  // the lower bound of 320px wins over the 300px left.
  return (
    <div
      ref={column}
      style={{ '--dock-width': `${dockWidth}px` } as CSSProperties}
      className="relative w-[clamp(320px,var(--dock-preview-width,var(--dock-width)),min(720px,calc(100%-400px)))] shrink-0 border-s border-(--color-border) transition-opacity duration-(--duration-medium) starting:opacity-0"
    >
      <NovelLanguage projectId={projectId}>
        <NovelDock sessionId={sessionId} projectId={projectId} />
      </NovelLanguage>
      <PaneResizeHandle
        label={t('ai.assistant.dock.resizeNovelPanel')}
        edge="start"
        width={dockWidth}
        limits={DOCK}
        getRoom={() => (column.current?.parentElement?.clientWidth ?? 0) - MINIMUM_CONVERSATION_WIDTH}
        onPreview={(width) => previewWidth(column.current, '--dock-preview-width', width)}
        onResize={setDockWidth}
      />
    </div>
  )
}
