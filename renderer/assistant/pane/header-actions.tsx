/*
 * Gives the header of the conversation its buttons, chosen by whether it is a page of its own and
 * whether a session is mounted. Beside a page there are history, expand and close; on its own page
 * there are the ways back to the dock and to the earlier page. The buttons act through the
 * assistant store, the dock store and the router, so the pane passes in no callbacks.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { History, Maximize2, Minimize2, PanelRightOpen, SquarePen, X } from 'lucide-react'
import { useState } from 'react'
import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { Button, Popover } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { type MountedSession, useAiAssistantStore } from '../assistant-store.ts'
import { useCanOpenDock, useDockStore } from '../dock/index.ts'
import { HelpersButton } from '../helpers/helpers-button.tsx'
import { AiAssistantSessionHistory, useSessionActions } from '../sessions/index.ts'
import { useExpandAssistant } from '../use-expand-assistant.ts'
import { useNewConversation } from '../use-new-conversation.ts'
import { useShownPage } from '../use-shown-page.ts'
import { routeScopeOf, scopeOfSession } from './mounting/scope.ts'

interface HeaderActionsProps {
  isPage: boolean
  /**
   * Null while no session is mounted. The buttons for helpers and for the dock need one and are
   * left out until then.
   */
  mounted: MountedSession | null
}

/**
 * The constant assertion keeps the literal types, without which "ghost" would widen to string when
 * spread into a button.
 */
const BUTTON = { variant: 'ghost', size: 'sm', isIconOnly: true } as const

export function HeaderActions({ isPage, mounted }: HeaderActionsProps) {
  const { t } = useTranslation()
  const { closeAssistant } = useAiAssistantStore()
  const startNew = useNewConversation()
  const { pathname } = useShownPage()
  return (
    <>
      {mounted && <HelpersButton sessionId={mounted.sessionId} />}
      {!isPage && <HistoryButton />}
      <Button
        {...BUTTON}
        icon={SquarePen}
        label={t('ai.assistant.newConversation')}
        // While the latest one is on its way, a new one is about what the page shows.
        onClick={() => void startNew(mounted?.scope ?? routeScopeOf(pathname))}
      />
      {isPage && mounted && <UnfoldDockButton mounted={mounted} />}
      {isPage ? <MinimizeButton /> : <ExpandButton />}
      {!isPage && <Button {...BUTTON} icon={X} label={t('common.close')} onClick={closeAssistant} />}
    </>
  )
}

/**
 * Owns whether the list is open, because picking, renaming and deleting each have to close it from
 * within its content.
 */
function HistoryButton() {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const { activeSessionId, openSessionFromHistory } = useAiAssistantStore()
  const { onRename, onDelete, questions } = useSessionActions()
  // Wraps an action so that the list is closed before its question is asked, and the two do not
  // lie over each other.
  const closing = (ask: typeof onDelete) => (session: AiAssistantSession) => {
    setOpen(false)
    ask(session)
  }
  // The questions are rendered beside the popover and not in its content, so they do not depend on
  // the list being open.
  return (
    <>
      <Popover
        label={t('ai.assistant.sessionHistory.title')}
        isOpen={isOpen}
        onOpenChange={setOpen}
        placement="below"
        alignment="end"
        width={320}
        content={
          <AiAssistantSessionHistory
            activeSessionId={activeSessionId}
            onSelectSession={(session) => {
              // Closes for the active session too: picking that one just leads back to it, and
              // nothing is mounted again.
              setOpen(false)
              if (session.id !== activeSessionId) openSessionFromHistory(session.id, scopeOfSession(session))
            }}
            onRename={closing(onRename)}
            onDelete={closing(onDelete)}
          />
        }
      >
        <Button {...BUTTON} icon={History} label={t('ai.assistant.sessionHistory.title')} />
      </Popover>
      {questions}
    </>
  )
}

function ExpandButton() {
  const { t } = useTranslation()
  return (
    <Button {...BUTTON} icon={Maximize2} label={t('ai.assistant.expand')} onClick={useExpandAssistant()} />
  )
}

/** Brings back what lies open beside the conversation. */
function UnfoldDockButton({ mounted: { sessionId, scope } }: { mounted: MountedSession }) {
  const { t } = useTranslation()
  const { isCollapsed, setDockCollapsed } = useDockStore()
  // The second argument tells whether the conversation is about a novel.
  const canOpen = useCanOpenDock(sessionId, scope.scopeType === 'project')
  // An unfolded dock needs no button, and where the dock cannot open a press would bring nothing
  // back.
  if (!isCollapsed || !canOpen) return null
  return (
    <Button
      {...BUTTON}
      icon={PanelRightOpen}
      label={t('ai.assistant.dock.expand')}
      onClick={() => setDockCollapsed(false)}
    />
  )
}

/** Leads back to the page beside which the conversation stood. */
function MinimizeButton() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  // Kept in the state of the history entry, not in the address. A page that was reached without it
  // has nowhere to go back to, and the button is left out.
  const cameFrom = useLocation({ select: ({ state }) => state.assistantCameFrom })
  if (cameFrom === undefined) return null
  const minimize = () => {
    // Opens the pane before leaving, so that the conversation has a place beside the page that
    // comes. With replace that page takes over this history entry, and going back does not land on
    // the large view again.
    useAiAssistantStore.getState().openAssistant()
    void navigate({ href: cameFrom, replace: true, state: { keepsConversation: true } })
  }
  return <Button {...BUTTON} icon={Minimize2} label={t('ai.assistant.minimize')} onClick={minimize} />
}
