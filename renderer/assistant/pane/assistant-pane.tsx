/*
 * Puts a whole conversation together: header, notices, messages or opening, drafts and composer.
 * What is shown follows from the session that useMountedSession holds for the page; until there is
 * one, just the header and the notices can appear. The scope picker and the mismatch notice both
 * go through the same open function, and the new session then reaches the parts below as props. As
 * a page of its own it also gets a hidden heading and the dock.
 */
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { Button, VisuallyHidden } from '../../kit/index.ts'
import {
  cn,
  ErrorState,
  quillVane,
  StatusMessage,
  TextAroundName,
  TrashedNovelNotice,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { AgentModeMenu } from '../approval-mode/index.ts'
import { Composer } from '../composer/index.ts'
import { ConversationDock } from '../dock/index.ts'
import { OpenDocumentDrafts } from '../drafts/index.ts'
import { AssistantConversationOpening } from '../opening/index.ts'
import { AgentRunRegistryContext, agentRunRegistry, useAgentRunSelector } from '../runs/index.ts'
import { findSession, useSessionActions, useSessionGroups } from '../sessions/index.ts'
import { AiAssistantMessageList } from '../transcript/index.ts'
import { HeaderActions } from './header-actions.tsx'
import { AssistantPaneHeaderRow } from './header-row.tsx'
import { useMountedSession } from './mounting/use-mounted-session.ts'
import { AiAssistantResizeHandle } from './resize-handle.tsx'
import { AiAssistantScopePicker } from './scope-picker.tsx'
import { useOpeningMadeNovel } from './use-opening-made-novel.ts'

/** Beside the page, or as one of its own. */
export function AssistantPane({ isPage }: { isPage: boolean }) {
  // The provider needs a component above Conversation, because a component does not see a context
  // that it provides itself, and Conversation calls its hooks for runs in its own body.
  return (
    <AgentRunRegistryContext value={agentRunRegistry}>
      <Conversation isPage={isPage} />
    </AgentRunRegistryContext>
  )
}

/**
 * Draws the same conversation in both places. isPage changes the frame around it, the width of its
 * column and which buttons the header has.
 */
function Conversation({ isPage }: { isPage: boolean }) {
  const { t } = useTranslation()
  const { mounted, failure, mismatch, open, persistDraft } = useMountedSession(isPage)
  useOpeningMadeNovel(mounted)
  const sessionId = mounted?.sessionId ?? null
  // Without messages is not enough: they must have been read too. Until then the message list
  // stands here, so a conversation with a past does not show the opening first.
  const isEmpty = useAgentRunSelector(
    sessionId,
    ({ reading, messages }) => reading === 'ready' && messages.length === 0,
  )
  // Undefined for a global conversation, which then has no notice about a novel in the trash.
  const projectId = mounted?.scope.scopeType === 'project' ? mounted.scope.projectId : undefined
  // Built once because both returns below use it. The keys hold the session id, so opening, list
  // and composer start with fresh state when another conversation is mounted, and no state of one
  // is carried into the next.
  const conversation = (
    <aside
      aria-label={t('nav.aiAssistant')}
      className={cn('flex h-full min-h-0 min-w-0 grow flex-col', !isPage && 'bg-(--color-background-body)')}
    >
      {!isPage && <AiAssistantResizeHandle />}
      <AssistantPaneHeaderRow
        className={cn(isPage && 'border-b border-(--color-border)')}
        left={
          mounted && <SessionHeading sessionId={mounted.sessionId} scope={mounted.scope} onScope={open} />
        }
        right={<HeaderActions isPage={isPage} mounted={mounted} />}
      />
      {mismatch && (
        <StatusMessage
          className="px-4 pb-2"
          action={
            <Button
              size="sm"
              variant="ghost"
              label={t('ai.assistant.scopeMismatchAction')}
              onClick={() => open(mismatch)}
            />
          }
        >
          <OtherScope scope={mounted?.scope} />
        </StatusMessage>
      )}
      {failure && (
        <div className="px-4 pb-2">
          <ErrorState retry={failure.retry}>{t('ai.assistant.loadFailed')}</ErrorState>
        </div>
      )}
      {mounted && (
        <>
          {isEmpty ? (
            <AssistantConversationOpening
              key={`opening ${mounted.sessionId}`}
              sessionId={mounted.sessionId}
              scope={mounted.scope}
              centered={isPage}
            />
          ) : (
            <AiAssistantMessageList
              key={`log ${mounted.sessionId}`}
              sessionId={mounted.sessionId}
              projectId={projectId}
              centered={isPage}
            />
          )}
          {projectId && (
            <TrashedNovelNotice
              projectId={projectId}
              className={cn('px-4 pb-2', isPage && 'mx-auto w-full max-w-[860px] px-[clamp(24px,10%,80px)]')}
            >
              {t('ai.assistant.novelInTrash')}
            </TrashedNovelNotice>
          )}
          <OpenDocumentDrafts sessionId={mounted.sessionId} centered={isPage} />
          <Composer
            key={mounted.sessionId}
            sessionId={mounted.sessionId}
            scope={mounted.scope}
            centered={isPage}
            persistDraft={persistDraft}
            controls={<AgentModeMenu sessionId={mounted.sessionId} isDraft={mounted.isDraft} />}
          />
        </>
      )}
    </aside>
  )
  // Beside a page that page has its own content and heading, so the conversation is returned
  // alone.
  if (!isPage) return conversation
  return (
    <div className="flex h-full">
      <VisuallyHidden as="h1">{t('nav.aiAssistant')}</VisuallyHidden>
      {conversation}
      {mounted && <ConversationDock sessionId={mounted.sessionId} projectId={projectId} />}
    </div>
  )
}

/** What the conversation is about instead of the open novel. */
function OtherScope({ scope }: { scope: AssistantScope | undefined }) {
  const { t } = useTranslation()
  const { value: projects } = useRead('projects', () => quillVane.listProjects(), { shows: ['novels'] })
  // A scope that is not known yet is treated like a global one. The check stands below the hooks,
  // which must run in the same order each time, and it narrows the type for the lookup by
  // projectId.
  if (scope?.scopeType !== 'project') return t('ai.assistant.scopeMismatchGlobal')
  // Finds nothing while the list is being read or where the novel is not in it; the notice then
  // does without a name.
  const novel = projects?.find(({ id }) => id === scope.projectId)
  return novel ? (
    <TextAroundName text={t('ai.assistant.scopeMismatchNotice')} lang={novel.language}>
      {novel.title}
    </TextAroundName>
  ) : (
    t('ai.assistant.scopeMismatch')
  )
}

/**
 * The scope picker reports a choice through onScope, which the pane connects to the open function
 * of the mounted session.
 */
interface SessionHeadingProps {
  sessionId: string
  scope: AssistantScope
  onScope: (scope: AssistantScope) => void
}

/** What the conversation is about, and what it is called; a press on that gives it another name. */
function SessionHeading({ sessionId, scope, onScope }: SessionHeadingProps) {
  const { t } = useTranslation()
  // Undefined until the groups are read. The name is left out then, and also for a session that is
  // in none of the groups.
  const { value: groups } = useSessionGroups()
  // onRename asks through what questions renders, so questions has to stay in the tree, even where
  // there is no name to press.
  const { onRename, questions } = useSessionActions()
  const session = groups && findSession(groups, sessionId)
  // Tooltip and accessible name both need the action as well as the title, since the button itself
  // shows just the title. Without a session this string is not used.
  const rename = `${t('ai.assistant.session.rename')}: ${session?.title}`
  return (
    <>
      <div className="max-w-full shrink-0 @min-[400px]:max-w-3/4">
        <AiAssistantScopePicker scope={scope} onChange={onScope} />
      </div>
      {session && (
        <button
          type="button"
          title={rename}
          aria-label={rename}
          onClick={() => onRename(session)}
          className="hidden min-w-0 truncate rounded-(--radius-inner) px-1 text-(--color-text-secondary) hover:text-(--color-text-primary) @min-[400px]:block"
        >
          {session.title}
        </button>
      )}
      {questions}
    </>
  )
}
