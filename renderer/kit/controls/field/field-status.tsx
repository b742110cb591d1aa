import * as stylex from '@stylexjs/stylex'
import { useEffect, useRef, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { useEntryAnimation } from '../../hooks/entry-animation.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { Icon } from '../../icon/icon.tsx'
import type { InputStatusType } from '../../input/use-input-status-icon.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, font, radius, spacing, text } from '../../tokens.stylex.ts'
import { useAnnounce } from '../../tooltip/use-announce.ts'

interface FieldStatusProps extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  type: InputStatusType
  message?: ReactNode
  /** Under the control and touching it, or apart from it with an icon of its own. */
  variant?: 'attached' | 'detached'
  ref?: Ref<HTMLDivElement>
}

const styles = stylex.create({
  base: {
    fontFamily: font.familyBody,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    overflowWrap: 'anywhere',
  },
  detached: { display: 'flex', alignItems: 'flex-start', gap: spacing[1] },
  // Reaches up behind the control, whose lower corners then lie on the colour.
  attached: {
    marginBlockStart: 'calc(-1 * var(--_field-status-overlap, 0px))',
    paddingBlockStart: `calc(var(--_field-status-overlap, 0px) + ${spacing['0_5']})`,
    paddingBlockEnd: spacing['0_5'],
    paddingInline: spacing[2],
    borderRadius: radius.element,
  },
  icon: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    height: `calc(${text.supportingSize} * ${text.supportingLeading})`,
  },
})

const tones = stylex.create({
  error: { color: color.textError },
  warning: { color: color.textWarning },
  success: { color: color.textSuccess },
})

const fills = stylex.create({
  error: { backgroundColor: color.errorMuted },
  warning: { backgroundColor: color.warningMuted },
  success: { backgroundColor: color.successMuted },
})

/** What is wrong with a field, or right with it. It is read aloud when it appears and when it changes. */
export function FieldStatus({
  type,
  message,
  variant = 'attached',
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: FieldStatusProps) {
  const announce = useAnnounce()
  const messageRef = useRef<HTMLSpanElement>(null)
  const slideDown = useEntryAnimation('slideDown')

  // By its words: a drawn message is another one with every render, and would be read out at every key.
  const spoken = useRef('')
  useEffect(() => {
    const words = messageRef.current?.textContent
    const said = `${type}: ${words}`
    if (!words || said === spoken.current) return
    spoken.current = said
    announce(words, type === 'error' ? 'assertive' : 'polite')
  }, [message, type, announce])

  const icon = themeProps('field-status-icon', { type })
  return (
    <div
      {...attributes}
      ref={ref}
      {...mergeProps(
        themeProps('field-status', { type, variant }),
        stylex.props(
          styles.base,
          tones[type],
          styles[variant],
          variant === 'attached' && fills[type],
          slideDown,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {variant === 'detached' && (
        <span {...stylex.props(styles.icon)}>
          <Icon icon={type} size="sm" color="inherit" {...icon} />
        </span>
      )}
      <span ref={messageRef}>{message}</span>
    </div>
  )
}
