/*
 * Shows the pitch brief of a session, section by section, and offers the next step from it. The
 * brief is read by its session and again when an update is signalled. Whether it has been consumed
 * steers the rest: an open brief offers the handoff, which fills the composer with a command, and
 * a consumed one carries a notice, with a button to the novel when its id is known.
 */
import { BookOpen, BookPlus } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import {
  type ChangeSignal,
  Markdown,
  quillVane,
  StatusMessage,
  useProjectNavigation,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import type { ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { useAgentRunSelector } from '../../runs/index.ts'
import { ArtifactContent, ArtifactFacts, ArtifactPage } from './artifact-page.tsx'

/**
 * Kept outside the component so that the list is the same object in each render. The arrow
 * function looks up the quillVane method only when somebody subscribes.
 */
const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onPitchBriefUpdated(listener)]

/**
 * Maps who last changed a section to a message key. `as const` keeps the keys as literal types,
 * which a translation function with typed keys needs.
 */
const WRITERS = {
  agent: 'ai.pitchBrief.updatedByAgent',
  author: 'ai.pitchBrief.updatedByAuthor',
} as const

/** What a conversation has settled of a novel that doesn't exist yet. */
export function PitchBriefPanel({ sessionId, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  const read = useRead(`dock-brief:${sessionId}`, () => quillVane.getPitchBrief({ sessionId }), {
    refetchOn: CHANGES,
    // The novel that was made of it may go into the trash, and come back.
    shows: ['novels'],
  })
  // This follows the session's snapshot and not the brief. The element with the status role below
  // stays in the page even when it is empty, since screen readers announce a change dependably
  // only in a live region that was there before.
  const isWriting = useAgentRunSelector(sessionId, (snapshot) => snapshot.isLoading)
  const prefillComposer = useAiAssistantStore((store) => store.prefillComposer)
  // Without a brief both are undefined. That is why the handoff is compared with false and not
  // merely negated: `!undefined` is true, and would offer the button before anything was read or
  // where there is no brief at all.
  const { consumed: isArchive, consumedProjectId: novelId } = read.value ?? {}
  // Shared by both buttons; `as const` keeps the two values from widening to plain strings.
  const button = { variant: 'ghost', size: 'sm' } as const
  return (
    <ArtifactPage
      label={t('ai.pitchBrief.title')}
      onClose={onClose}
      actions={
        <>
          {novelId && (
            <Button
              {...button}
              icon={BookOpen}
              label={t('ai.pitchBrief.openProject')}
              onClick={() => openProject({ projectId: novelId })}
            />
          )}
          {isArchive === false && (
            <Button
              {...button}
              icon={BookPlus}
              label={t('ai.pitchBrief.handoff')}
              onClick={() => prefillComposer('/create-novel ', { sessionId })}
            />
          )}
        </>
      }
    >
      <div role="status">{isWriting && <ArtifactFacts facts={[t('ai.pitchBrief.agentWriting')]} />}</div>
      <ArtifactContent read={read} goneKey="ai.pitchBrief.empty">
        {({ sections, consumed, consumedProjectTitle }) => (
          <>
            {consumed && (
              <StatusMessage className="mt-4">
                {consumedProjectTitle
                  ? t('ai.pitchBrief.consumedArchiveBannerNamed', { title: consumedProjectTitle })
                  : t('ai.pitchBrief.consumedArchiveBanner')}
              </StatusMessage>
            )}
            {sections.map(({ key, content, updatedBy }) => (
              <section key={key} className="mt-5 select-text">
                <h3 className="mb-1 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
                  {t(`ai.pitchBrief.${key}`)}
                  {updatedBy && <span className="font-normal"> · {t(WRITERS[updatedBy])}</span>}
                </h3>
                {content.trim() ? (
                  <Markdown content={content} />
                ) : (
                  <p className="text-(--color-text-secondary)">{t('ai.pitchBrief.sectionEmpty')}</p>
                )}
              </section>
            ))}
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}
