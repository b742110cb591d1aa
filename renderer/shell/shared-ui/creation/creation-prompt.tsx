import { useTranslation } from '../../i18n/use-translation.ts'
import { Textarea } from '../textarea.tsx'

interface CreationPromptProps {
  label: string
  placeholder: string
  value: string
  onChange: (value: string) => void
}

/** What the author would like, in their own words. It goes into a message to the assistant. */
export function CreationPrompt(props: CreationPromptProps) {
  const { t } = useTranslation()
  return (
    <Textarea
      {...props}
      description={t('common.creation.handoffHint')}
      width="100%"
      rows={6}
      autoSize
      hasAutoFocus
    />
  )
}
