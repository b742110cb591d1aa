import { TextArea, type TextAreaProps } from '../../kit/index.ts'

interface TextareaProps extends TextAreaProps {
  variant?: 'default' | 'code'
  /** Grows with its text, from four lines to twelve. */
  autoSize?: boolean
}

/** The text area of every page. What the two switches mean to the eye is the theme's to say. */
export function Textarea({ variant = 'default', autoSize = false, ...props }: TextareaProps) {
  return <TextArea {...props} data-text-variant={variant} data-auto-size={autoSize || undefined} />
}
