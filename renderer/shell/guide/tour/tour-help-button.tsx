/*
 * Draws a help button that starts the given tour through the tour store.
 */
import { CircleQuestionMark } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { type TourId, useTourStore } from './tour-store.ts'

/** Starts the tour of the page that it stands on. */
export function TourHelpButton({ tourId, className }: { tourId: TourId; className?: string }) {
  const { t } = useTranslation()
  // Selects the action alone, so that the button doesn't render again whenever a tour's progress
  // changes the store.
  const startTour = useTourStore((tours) => tours.startTour)
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={CircleQuestionMark}
      label={t('tour.help.aria')}
      className={className}
      onClick={() => startTour(tourId)}
    />
  )
}
