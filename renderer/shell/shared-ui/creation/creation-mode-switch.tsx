import { Pencil, Sparkles } from 'lucide-react'
import { useTranslation } from '../../i18n/use-translation.ts'
import { TabsList } from '../tabs.tsx'

/** With the assistant, or by oneself. */
export type CreationMode = 'ai' | 'manual'

interface CreationModeSwitchProps {
  /** Where a guided tour finds the second one. */
  manualTour?: string
}

/** The two ways to make something new. Stands inside `Tabs`, whose panels are named by `CreationMode`. */
export function CreationModeSwitch({ manualTour }: CreationModeSwitchProps) {
  const { t } = useTranslation()
  return (
    <div className="border-b border-(--color-border)">
      <TabsList
        // Its words begin where those of the page do.
        className="-ms-3"
        aria-label={t('common.creation.mode')}
        items={[
          { id: 'ai', label: t('common.creation.ai'), icon: Sparkles },
          { id: 'manual', label: t('common.creation.manual'), icon: Pencil, dataTour: manualTour },
        ]}
      />
    </div>
  )
}
