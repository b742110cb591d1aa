import { TextArea, type TextAreaProps } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'

export interface TextareaProps extends TextAreaProps {
  variant?: 'default' | 'code'
  /** Grows with its text, from four lines to twelve; a short one from two to eight. */
  autoSize?: boolean | 'short'
  /** What was saved of this text elsewhere while the author was writing it. */
  unseen?: string
}

/** The text area of every page. What the two switches mean to the eye is the theme's to say. */
export function Textarea({ variant = 'default', autoSize = false, unseen, status, ...props }: TextareaProps) {
  const { t } = useTranslation()
  const news = unseen !== undefined && {
    type: 'warning' as const,
    message: <span className="whitespace-pre-line">{t('common.unseenText', { text: unseen })}</span>,
  }
  return (
    <TextArea
      {...props}
      status={status ?? (news || undefined)}
      data-text-variant={variant}
      data-auto-size={autoSize || undefined}
    />
  )
}

/** Whether a save would replace what others have saved since the author began, without the author having seen it. */
export const hidesNews = (opened: string, mine: string, stored: string): boolean =>
  stored !== opened && !mine.includes(stored)
