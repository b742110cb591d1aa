import { CircleQuestionMark } from 'lucide-react'
import { Button } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { type TourId, useTourStore } from './tour-store.ts'

interface TourHelpButtonProps {
  tourId: TourId
  label?: string
  className?: string
}

/** Starts the tour of the page that it stands on, or another one that is named by its label. */
export function TourHelpButton({ tourId, label, className }: TourHelpButtonProps) {
  const { t } = useTranslation()
  const startTour = useTourStore((tours) => tours.startTour)
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={CircleQuestionMark}
      label={label ?? t('tour.help.aria')}
      className={className}
      onClick={() => startTour(tourId)}
    />
  )
}
