import * as stylex from '@stylexjs/stylex'
import { useMemo, useRef, type ReactNode } from 'react'
import { useInputContainer } from '../../input/input-container.ts'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { color, font, text } from '../../tokens.stylex.ts'

interface FieldDescriptionProps {
  id?: string
  /** The control that a press on the text reaches, as a press on its label does. */
  inputID?: string
  isDisabled?: boolean
  isHidden?: boolean
  children: ReactNode
}

const styles = stylex.create({
  base: {
    display: 'block',
    color: color.textSecondary,
    fontFamily: font.familyBody,
    fontSize: text.supportingSize,
    fontWeight: font.weightNormal,
    lineHeight: text.supportingLeading,
    overflowWrap: 'anywhere',
    // In Chinese and Japanese one last character would stand alone.
    textWrap: 'pretty',
  },
  forwarding: { cursor: 'pointer' },
})

/** What belongs into a field. It stays readable when the field is disabled: it often says why. */
export function FieldDescription({
  id,
  inputID,
  isDisabled = false,
  isHidden = false,
  children,
}: FieldDescriptionProps) {
  if (isHidden) return <VisuallyHidden id={id}>{children}</VisuallyHidden>
  if (inputID === undefined) {
    return (
      <span id={id} {...stylex.props(styles.base)}>
        {children}
      </span>
    )
  }
  return (
    <ForwardingDescription id={id} inputID={inputID} isDisabled={isDisabled}>
      {children}
    </ForwardingDescription>
  )
}

function ForwardingDescription({
  id,
  inputID,
  isDisabled,
  children,
}: FieldDescriptionProps & { inputID: string }) {
  const containerRef = useRef<HTMLSpanElement>(null)
  // Looked up at the press: the control may have been replaced since the text was drawn.
  const inputRef = useMemo(
    () => ({
      get current() {
        return containerRef.current?.ownerDocument.getElementById(inputID) ?? null
      },
    }),
    [inputID],
  )
  const container = useInputContainer({ containerRef, inputRef, disabled: isDisabled })
  return (
    // The keyboard uses the control.
    <span
      ref={containerRef}
      id={id}
      {...container}
      {...stylex.props(styles.base, !isDisabled && styles.forwarding)}
    >
      {children}
    </span>
  )
}
