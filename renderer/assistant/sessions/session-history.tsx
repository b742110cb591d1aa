/*
 * Draws the conversations grouped by novel and lets the author open, pin, rename or delete one.
 * The groups come from useSessionGroups; those with rows go to SessionGroup together with the
 * props of the whole list. Choosing a row hands the session to onSelectSession, while the menu at
 * its end calls onRename and onDelete. This code holds no state and shows no dialogs, so whoever
 * renders the list has to supply those callbacks and what they open.
 */
import { Globe, Pin } from 'lucide-react'
import type { AiAssistantSession, AiAssistantSessionGroup } from '../../../shared/assistant/index.ts'
import { Heading, Icon } from '../../kit/index.ts'
import { cn, ErrorState, InlineMarkdown, useTranslation } from '../../shell/index.ts'
import { SessionAttention } from '../attention/attention-dot.tsx'
import { type SessionActions, SessionMenu } from './session-menu.tsx'
import { formatSessionTime } from './time-stamp.ts'
import { useSessionGroups } from './use-session-groups.ts'

/** No more of a summary can be seen in a row. */
const LONGEST_LINE = 200

interface AiAssistantSessionHistoryProps extends SessionActions {
  /**
   * While this is null, no row is marked.
   */
  activeSessionId: string | null
  onSelectSession: (session: AiAssistantSession) => void
}

/** All conversations, those about one novel together. */
export function AiAssistantSessionHistory(props: AiAssistantSessionHistoryProps) {
  const { t } = useTranslation()
  const { value: groups, error, refresh } = useSessionGroups()
  // Missing groups mean two things: without an error they are still being read and nothing is
  // drawn, with one the author can try again. Once there are groups, an error no longer takes the
  // list away.
  if (!groups) {
    return error === undefined ? null : (
      <ErrorState retry={refresh}>{t('ai.assistant.sessionHistory.loadFailed')}</ErrorState>
    )
  }
  // A novel without conversations gets no heading. Groups with 0, 2 and 0 sessions leave one
  // section; if all have 0, the text for an empty list appears, just as it does for no groups.
  const filled = groups.filter(({ sessions }) => sessions.length > 0)
  return (
    <div className="flex max-h-[60dvh] flex-col gap-3 overflow-x-hidden overflow-y-auto p-4">
      <Heading level={4} accessibilityLevel={2}>
        {t('ai.assistant.sessionHistory.title')}
      </Heading>
      {filled.length === 0 && (
        <p className="text-(--color-text-secondary)">{t('ai.assistant.sessionHistory.empty')}</p>
      )}
      {filled.map((group) => (
        <SessionGroup key={group.projectId} group={group} {...props} />
      ))}
    </div>
  )
}

/**
 * What remains in actions after the named props are onRename and onDelete, passed on to the menu
 * of each row. A null projectId marks the conversations outside of novels; a novel whose title is
 * null gets a general label instead.
 */
function SessionGroup({
  group: { projectId, projectTitle, sessions },
  activeSessionId,
  onSelectSession,
  ...actions
}: AiAssistantSessionHistoryProps & { group: AiAssistantSessionGroup }) {
  const { t } = useTranslation()
  return (
    <section>
      <h3 className="flex items-center gap-1.5 pb-1 text-(length:--text-supporting-size) leading-5 font-normal text-(--color-text-secondary)">
        {projectId === null ? (
          <>
            <Icon icon={Globe} size="sm" />
            {t('ai.assistant.scopeGlobal')}
          </>
        ) : (
          <span className="manuscript truncate">
            {projectTitle ?? t('ai.assistant.artifact.projectTitle')}
          </span>
        )}
      </h3>
      <ul>
        {sessions.map((session) => {
          const isActive = session.id === activeSessionId
          // The menu is a sibling of the button, since a button must not contain another one. It
          // lies over the time, which turns invisible on hover or focus but keeps its width, so
          // the title does not shift. Links are switched off in the summary for the same reason. A
          // summary of 350 characters is cut to its first 200 before it is drawn.
          return (
            <li
              key={session.id}
              className={cn(
                'group relative -mx-2 flex h-12 items-center rounded-(--radius-element) hover:bg-(--color-overlay-hover)',
                isActive && 'bg-(--color-accent-muted) font-medium',
              )}
            >
              <button
                type="button"
                aria-current={isActive || undefined}
                onClick={() => onSelectSession(session)}
                className="flex h-full min-w-0 grow items-center gap-2 rounded-(--radius-element) px-2 text-start"
              >
                <span className="min-w-0 grow">
                  <span className="flex items-center gap-2">
                    <span className="min-w-0 truncate">{session.title}</span>
                    <SessionAttention sessionId={session.id} />
                  </span>
                  <span className="block truncate text-(length:--text-supporting-size) leading-4 font-normal text-(--color-text-secondary) [&_span]:font-normal">
                    <InlineMarkdown
                      hasLinks={false}
                      content={(
                        session.latestSummary ??
                        session.lastWords ??
                        t('ai.assistant.sessionHistory.noMessages')
                      ).slice(0, LONGEST_LINE)}
                    />
                  </span>
                </span>
                {session.pinnedAt !== null && (
                  <Icon icon={Pin} size="sm" color="secondary" label={t('ai.assistant.pinnedLabel')} />
                )}
                <time
                  dateTime={new Date(session.updatedAt).toISOString()}
                  className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums group-focus-within:invisible group-hover:invisible"
                >
                  {formatSessionTime(session.updatedAt)}
                </time>
              </button>
              <span className="absolute end-0.5 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
                <SessionMenu session={session} {...actions} />
              </span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
