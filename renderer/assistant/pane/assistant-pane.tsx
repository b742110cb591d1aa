import { useRouter } from '@tanstack/react-router'
import { Maximize2, Minimize2, SquarePen, X } from 'lucide-react'
import { Button } from '../../kit/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { Composer } from '../composer/index.ts'
import { OpenDocumentDrafts } from '../drafts/index.ts'
import { AgentRunRegistryContext, agentRunRegistry } from '../runs/index.ts'
import { AiAssistantMessageList } from '../transcript/index.ts'
import { AssistantPaneHeaderRow } from './header-row.tsx'
import { AiAssistantResizeHandle } from './resize-handle.tsx'
import { useMountedSession } from './use-mounted-session.ts'

/** The pane beside the page. */
export function AssistantRail() {
  return (
    <>
      <AiAssistantResizeHandle />
      <AssistantPane mode="docked" />
    </>
  )
}

export function AssistantFullPage() {
  return <AssistantPane mode="fullPage" />
}

function AssistantPane({ mode }: { mode: 'docked' | 'fullPage' }) {
  return (
    <AgentRunRegistryContext value={agentRunRegistry}>
      <Conversation mode={mode} />
    </AgentRunRegistryContext>
  )
}

function Conversation({ mode }: { mode: 'docked' | 'fullPage' }) {
  const { t } = useTranslation()
  const { mounted, persistDraft } = useMountedSession()
  const isPage = mode === 'fullPage'
  return (
    <aside
      aria-label={t('nav.aiAssistant')}
      className={cn('flex h-full min-h-0 flex-col', !isPage && 'bg-(--color-background-body)')}
    >
      <AssistantPaneHeaderRow left={null} right={<HeaderActions isPage={isPage} />} />
      {mounted && (
        <>
          <AiAssistantMessageList
            key={`log ${mounted.sessionId}`}
            sessionId={mounted.sessionId}
            projectId={mounted.scope.scopeType === 'project' ? mounted.scope.projectId : undefined}
            centered={isPage}
          />
          <OpenDocumentDrafts sessionId={mounted.sessionId} centered={isPage} />
          <Composer
            key={mounted.sessionId}
            sessionId={mounted.sessionId}
            scope={mounted.scope}
            centered={isPage}
            persistDraft={persistDraft}
          />
        </>
      )}
    </aside>
  )
}

function HeaderActions({ isPage }: { isPage: boolean }) {
  const { t } = useTranslation()
  const { navigate, history } = useRouter()
  const { closeAssistant, openAssistant, requestNewDraft } = useAiAssistantStore()
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
  return (
    <>
      <Button
        {...button}
        icon={SquarePen}
        label={t('ai.assistant.newConversation')}
        onClick={() => requestNewDraft({ scopeType: 'global' })}
      />
      {isPage ? (
        <Button
          {...button}
          icon={Minimize2}
          label={t('ai.assistant.minimize')}
          onClick={() => {
            openAssistant()
            history.back()
          }}
        />
      ) : (
        <>
          <Button
            {...button}
            icon={Maximize2}
            label={t('ai.assistant.expand')}
            onClick={() => void navigate({ to: '/ai-assistant' })}
          />
          <Button {...button} icon={X} label={t('common.close')} onClick={closeAssistant} />
        </>
      )}
    </>
  )
}
