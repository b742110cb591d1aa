/*
 * Renders an icon button that starts the 'ai-quality' tour through the shared tour store, and
 * carries a data attribute by which the button can be found in the page.
 */
import { CircleQuestionMark } from 'lucide-react'
import { Button } from '../../kit/index.ts'
import { useTourStore, useTranslation } from '../../shell/index.ts'

/** The way to what makes the assistant write better. */
export function AiQualityHelpEntry({ className }: { className?: string }) {
  const { t } = useTranslation()
  const startTour = useTourStore((tours) => tours.startTour)
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={CircleQuestionMark}
      label={t('ai.assistant.qualityHelp.entry')}
      className={className}
      data-ai-quality-help-entry=""
      onClick={() => startTour('ai-quality')}
    />
  )
}
