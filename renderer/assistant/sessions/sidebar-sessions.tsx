import { Link } from '@tanstack/react-router'
import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { cn, indexRow, type Translate, useTranslation } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { SessionAttention } from '../attention/attention-dot.tsx'
import { SessionMenu, useSessionActions } from './session-menu.tsx'
import { useSessionGroups } from './use-session-groups.ts'

/** In the sidebar beside the assistant's page, where conversations are rows like novels. */
export function SidebarSessions() {
  const { t, lang } = useTranslation()
  const { value: groups = [] } = useSessionGroups()
  const activeSessionId = useAiAssistantStore((store) => store.activeSessionId)
  const { questions, ...actions } = useSessionActions()
  const sessions = groups.flatMap((group) => group.sessions)
  return (
    <>
      {groupForSidebar(sessions, t, lang).map(({ key, label, rows }) => (
        <section key={key}>
          <h2 className="px-2 pt-5 pb-1 font-normal text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {label}
          </h2>
          <ul>
            {rows.map((session) => (
              <li key={session.id} className="group relative">
                <Link
                  to="/ai-assistant"
                  search={{ session: session.id }}
                  state
                  activeProps={{ 'aria-current': undefined }}
                  aria-current={session.id === activeSessionId ? 'page' : undefined}
                  className={cn(
                    indexRow,
                    'group-focus-within:pe-9 group-hover:pe-9 group-has-aria-expanded:pe-9',
                  )}
                >
                  <span className="truncate">{session.title}</span>
                  <SessionAttention sessionId={session.id} />
                </Link>
                <span className="absolute end-1 top-0.5 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-aria-expanded:opacity-100">
                  <SessionMenu session={session} {...actions} />
                </span>
              </li>
            ))}
          </ul>
        </section>
      ))}
      {questions}
    </>
  )
}

interface SidebarGroup {
  key: string
  label: string
  rows: AiAssistantSession[]
}

/** The pinned ones first, then day by day, the latest before the others. */
function groupForSidebar(sessions: AiAssistantSession[], t: Translate, language: string): SidebarGroup[] {
  const today = new Date().toDateString()
  const groups = new Map<string, SidebarGroup>()
  const pinnedFirst = sessions.toSorted(
    (one, other) =>
      Number(other.pinnedAt !== null) - Number(one.pinnedAt !== null) || other.updatedAt - one.updatedAt,
  )
  for (const session of pinnedFirst) {
    const day = new Date(session.updatedAt)
    const key = session.pinnedAt === null ? day.toDateString() : 'pinned'
    const group = groups.get(key)
    if (group) group.rows.push(session)
    else groups.set(key, { key, label: labelOf(key, day), rows: [session] })
  }
  return [...groups.values()]

  function labelOf(key: string, day: Date): string {
    if (key === 'pinned') return t('ai.assistant.pinnedLabel')
    if (key === today) return t('ai.assistant.sessionHistory.today')
    return day.toLocaleDateString(language, { year: 'numeric', month: 'short', day: 'numeric' })
  }
}
