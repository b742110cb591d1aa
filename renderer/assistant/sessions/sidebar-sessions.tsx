/*
 * Lists the conversations in the sidebar under headings, either by day or by novel, with the
 * pinned ones on top. The stored groups are flattened, sorted and grouped anew by groupForSidebar
 * at each render, according to a choice kept in accountStorage. A row is a link that carries the
 * session id in its search, while the marked row follows the assistant's store. Rename and delete
 * from the row menus open dialogs that are rendered once, below the sections.
 */
import { Link } from '@tanstack/react-router'
import { BookOpen, CalendarDays } from 'lucide-react'
import { useState } from 'react'
import type { AiAssistantSession, AiAssistantSessionGroup } from '../../../shared/assistant/index.ts'
import { Button } from '../../kit/index.ts'
import { accountStorage, cn, indexRow, type Translate, useTranslation } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { SessionAttention } from '../attention/attention-dot.tsx'
import { SessionMenu, useSessionActions } from './session-menu.tsx'
import { useSessionGroups } from './use-session-groups.ts'

const BY_NOVEL_KEY = 'quillVane_conversationsByNovel'

/** In the sidebar beside the assistant's page, where conversations are rows like novels. */
export function SidebarSessions() {
  const { t, lang } = useTranslation()
  // While the groups are being read, or if that failed, the sidebar has no sections, and thus no
  // switch either, as that hangs on the first one.
  const { value: groups = [] } = useSessionGroups()
  const activeSessionId = useAiAssistantStore((store) => store.activeSessionId)
  const { questions, ...actions } = useSessionActions()
  // Read from storage on the first render only. A missing value, like anything other than 'true',
  // means day by day.
  const [isByNovel, setByNovel] = useState(() => accountStorage.getItem(BY_NOVEL_KEY) === 'true')
  const switchOrder = () => {
    // Stored for the next time; the state below is what redraws the list now.
    accountStorage.setItem(BY_NOVEL_KEY, String(!isByNovel))
    setByNovel(!isByNovel)
  }
  // The switch stands beside the first heading, whichever group that is, and its icon and label
  // name the order it leads to. The questions come after the sections, so an open dialog does not
  // vanish when its row moves to another group.
  return (
    <>
      {groupForSidebar(groups, isByNovel, t, lang).map(({ key, label, isAuthors, rows }, index) => (
        <section key={key}>
          <div className="flex h-11 items-end justify-between ps-2 pe-1 pb-1">
            <h2
              className={cn(
                'truncate font-normal text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)',
                isAuthors && 'manuscript',
              )}
            >
              {label}
            </h2>
            {index === 0 && (
              <Button
                variant="ghost"
                size="sm"
                isIconOnly
                icon={isByNovel ? CalendarDays : BookOpen}
                label={t(
                  isByNovel ? 'ai.assistant.sessionHistory.byDay' : 'ai.assistant.sessionHistory.byNovel',
                )}
                onClick={switchOrder}
                className="-my-1"
              />
            )}
          </div>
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
  /**
   * Tells groups apart while sorting rows into them, and serves as the React key of the section.
   */
  key: string
  label: string
  /** The title of a novel. */
  isAuthors?: boolean
  rows: AiAssistantSession[]
}

/** The pinned ones first, then day by day or novel by novel, the latest before the others. */
function groupForSidebar(
  stored: readonly AiAssistantSessionGroup[],
  isByNovel: boolean,
  t: Translate,
  language: string,
): SidebarGroup[] {
  // Days are compared as local calendar days, not as spans of 24 hours.
  const today = new Date().toDateString()
  // A Map gives its values back in the order of insertion, so a group stands where its first
  // session was met. That is why sorting comes before grouping. With novel A at 10 and 20, novel B
  // at 30 and a pinned session at 5, the result is pinned, B with 30, then A with 20 and 10.
  const groups = new Map<string, SidebarGroup>()
  const pinnedFirst = stored
    .flatMap(({ sessions, projectTitle }) => sessions.map((session) => ({ session, projectTitle })))
    .toSorted(
      ({ session: one }, { session: other }) =>
        Number(other.pinnedAt !== null) - Number(one.pinnedAt !== null) || other.updatedAt - one.updatedAt,
    )
  // A pinned session goes to the pinned group alone and is not repeated under its day or novel.
  for (const { session, projectTitle } of pinnedFirst) {
    const about =
      session.pinnedAt === null
        ? groupOf(session, projectTitle)
        : { key: 'pinned', label: t('ai.assistant.pinnedLabel') }
    const group = groups.get(about.key)
    if (group) group.rows.push(session)
    else groups.set(about.key, { ...about, rows: [session] })
  }
  return [...groups.values()]

  function groupOf({ projectId, updatedAt }: AiAssistantSession, title: string | null) {
    // Has to come before the next case, which would otherwise make a novel of the null id.
    if (isByNovel && projectId === null) return { key: 'global', label: t('ai.assistant.scopeGlobal') }
    if (isByNovel)
      return {
        key: `project:${projectId}`,
        label: title ?? t('ai.assistant.artifact.projectTitle'),
        isAuthors: title !== null,
      }
    // Sessions at 00:10 and 23:50 of one day share a group; 23:50 and 00:10 of the next day do
    // not. The key does not depend on the language, only the label does.
    const day = new Date(updatedAt)
    const key = day.toDateString()
    if (key === today) return { key, label: t('ai.assistant.sessionHistory.today') }
    return {
      key,
      label: day.toLocaleDateString(language, { year: 'numeric', month: 'short', day: 'numeric' }),
    }
  }
}
