/*
 * Shows a dialog with the topics of AI_QUALITY_GROUPS and a way on from there. The project id in
 * the path decides what is offered: with one, the topics can be pressed and writing can start;
 * without one, they are plain text and the main button leads to choosing a project. Closing,
 * putting off and going on all run `end`, which records the guide as completed and clears the
 * active tour in the store.
 */
import { useLocation } from '@tanstack/react-router'
import { ChevronRight } from 'lucide-react'
import { useId, useState } from 'react'
import { Button, Heading, Text } from '../../kit/index.ts'
import { TaskDialog, useGuideNavigation, useTranslation } from '../../shell/index.ts'
import { persistTourCompletion } from '../tour/tour-completion.ts'
import { useTourStore } from '../tour/tour-store.ts'
import { AI_QUALITY_GROUPS, type AiQualityTopic, getAiQualityTopic } from './topics.ts'

/** How to get good texts from the assistant, and the ways to where that is written. */
export function AiQualityGuide() {
  const { t } = useTranslation()
  const { openIntent, startWriting, chooseProject } = useGuideNavigation()
  // Takes the segment after `/projects/`: both `/projects/42` and `/projects/42/outline` give
  // `42`, while `/projects` gives undefined. With `select`, a move within the same project doesn't
  // render the dialog anew.
  const projectId = useLocation({ select: ({ pathname }) => /^\/projects\/([^/]+)/.exec(pathname)?.[1] })
  const [hasScope, setScope] = useState(false)
  // Joins the toggle to its paragraph. That one is hidden rather than left out, so `aria-controls`
  // has something to point to in both states.
  const scopeId = useId()
  // Saving isn't awaited, so the dialog can go at once. The preference is already set locally by
  // then, as persistTourCompletion does that before its first await.
  const end = () => {
    void persistTourCompletion('ai-quality')
    useTourStore.getState().endTour()
  }
  // Ends the guide before going, so that it doesn't stay active over the page it leads to.
  const leaveFor = (go: () => void) => {
    end()
    go()
  }
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose="info"
      title={t('tour.aiQuality.title')}
      description={t('tour.aiQuality.body')}
      closeLabel={t('tour.aiQuality.close')}
      onOpenChange={end}
      footer={
        <div className="flex flex-wrap items-center justify-end gap-2">
          <Text type="supporting" className="me-auto">
            {t('tour.aiQuality.reopenHint')}
          </Text>
          <Button variant="ghost" label={t('tour.aiQuality.later')} onClick={end} />
          {projectId ? (
            <Button
              variant="primary"
              label={t('tour.aiQuality.startWriting')}
              onClick={() => leaveFor(() => startWriting(projectId))}
            />
          ) : (
            <Button
              variant="primary"
              label={t('tour.aiQuality.chooseProject')}
              onClick={() => leaveFor(chooseProject)}
            />
          )}
        </div>
      }
    >
      <div className="flex flex-col gap-5">
        {!projectId && <p className="text-(--color-text-secondary)">{t('tour.aiQuality.noProjectNote')}</p>}
        {AI_QUALITY_GROUPS.map(({ titleKey, topics }) => (
          <section key={titleKey} className="flex flex-col gap-1">
            <Heading level={4} accessibilityLevel={3}>
              {t(titleKey)}
            </Heading>
            {topics.map((id) => (
              <TopicRow
                key={id}
                topic={getAiQualityTopic(id)}
                onNavigate={
                  projectId
                    ? ({ navigation }) => leaveFor(() => openIntent(navigation, projectId))
                    : undefined
                }
              />
            ))}
          </section>
        ))}
        <div>
          <Button
            variant="ghost"
            size="sm"
            className="-ms-2.5"
            label={t('tour.aiQuality.scopeToggle')}
            aria-expanded={hasScope}
            aria-controls={scopeId}
            onClick={() => setScope(!hasScope)}
          />
          <p id={scopeId} hidden={!hasScope} className="text-(--color-text-secondary)">
            {t('tour.aiQuality.scopeDetail')}
          </p>
        </div>
      </div>
    </TaskDialog>
  )
}

interface TopicRowProps {
  topic: AiQualityTopic
  /** Absent without a novel to go to. */
  onNavigate: ((topic: AiQualityTopic) => void) | undefined
}

/**
 * Shows the same words in one of two forms, chosen by whether there is somewhere to go. The
 * callback gets the whole topic, from which the guide takes `navigation`.
 */
function TopicRow({ topic, onNavigate }: TopicRowProps) {
  const { t } = useTranslation()
  const words = (
    <span className="min-w-0 grow">
      <span className="block">{t(topic.titleKey)}</span>
      <span className="block text-(--color-text-secondary)">{t(topic.purposeKey)}</span>
    </span>
  )
  // No disabled button here: without a project the row isn't a control, so it takes no focus and
  // has no arrow.
  if (!onNavigate) return <p className="py-1">{words}</p>
  return (
    <button
      type="button"
      onClick={() => onNavigate(topic)}
      className="-mx-2 flex items-center gap-2 rounded-(--radius-element) px-2 py-1 text-start hover:bg-(--color-neutral)"
    >
      {words}
      <ChevronRight aria-hidden="true" className="size-4 shrink-0 text-(--color-icon-secondary)" />
    </button>
  )
}
