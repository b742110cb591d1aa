import * as stylex from '@stylexjs/stylex'
import { useEffect, useRef, type ReactNode } from 'react'
import { Button } from '../button/button.tsx'
import { useDialogContext } from '../dialog/dialog-context.ts'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps } from '../hooks/merge-props.ts'
import { Icon } from '../icon/icon.tsx'
import { useTranslator } from '../messages/provider.tsx'
import { Heading } from '../text/heading.tsx'
import { Text } from '../text/text.tsx'
import { themeProps } from '../theme/theme-props.ts'
import { size, spacing, text } from '../tokens.stylex.ts'
import { LayoutHeader, type LayoutHeaderProps } from './layout-slots.tsx'

interface DialogHeaderProps extends Omit<LayoutHeaderProps, 'title' | 'children'> {
  title?: ReactNode
  subtitle?: ReactNode
  /** Given, a close button calls it with false. */
  onOpenChange?: (isOpen: boolean) => void
  startContent?: ReactNode
  endContent?: ReactNode
  /** The axes on which the controls at the end reach into the padding, so that their icons line up with it. */
  endContentEdgeCompensation?: 'block' | 'inline' | 'all' | 'none'
}

const pull = `calc(-1 * ${spacing[2]})`

const styles = stylex.create({
  row: { display: 'flex', alignItems: 'flex-start', justifyContent: 'space-between', gap: spacing[3] },
  side: { display: 'flex', alignItems: 'center', gap: spacing[2], flexShrink: 0 },
  // The middle of the title's first line stands level with the middle of a medium control beside it.
  titleBlock: {
    display: 'flex',
    flexDirection: 'column',
    flexGrow: 1,
    gap: spacing[0],
    minWidth: 0,
    overflowWrap: 'anywhere',
    marginBlock: `calc(${size.elementMd} / 2 - ${spacing[2]} - ${text.heading2Size} * ${text.heading2Leading} / 2)`,
  },
  // Focused by script only, to have the dialog read from its title: nothing to show the eye.
  title: { outlineStyle: 'none' },
  pulledBlock: { marginBlock: pull },
  pulledInline: { marginInlineEnd: pull },
})

/** The title bar of a dialog, which takes the focus when the dialog opens. */
export function DialogHeader({
  title,
  subtitle,
  onOpenChange,
  startContent,
  endContent,
  endContentEdgeCompensation = onOpenChange ? 'all' : 'none',
  ...attributes
}: DialogHeaderProps) {
  const dialog = useDialogContext()
  const translate = useTranslator()
  const titleRef = useRef<HTMLHeadingElement>(null)
  const takesFocus = !dialog?.isInline

  useEffect(() => {
    const element = titleRef.current
    if (!takesFocus || !element) return
    // The dialog has opened by now and may have given the focus to the field that asked for it.
    const isAskedFor = element.ownerDocument.activeElement?.closest('[data-autofocus]')
    if (!isAskedFor) element.focus()
  }, [takesFocus])

  const closeLabel = translate('@velmor.dialog.close')
  const { className: closeIconClass } = themeProps('dialog-header-close-icon')
  return (
    <LayoutHeader {...attributes}>
      <div {...mergeProps(themeProps('dialog-header'), stylex.props(styles.row))}>
        {isShown(startContent) && <div {...stylex.props(styles.side)}>{startContent}</div>}
        <div {...mergeProps(themeProps('dialog-header-title-block'), stylex.props(styles.titleBlock))}>
          <Heading ref={titleRef} level={2} id={dialog?.titleId} tabIndex={-1} xstyle={styles.title}>
            {title}
          </Heading>
          {isShown(subtitle) && (
            <Text type="body" size="sm" color="secondary">
              {subtitle}
            </Text>
          )}
        </div>
        {(isShown(endContent) || onOpenChange) && (
          <div
            {...stylex.props(
              styles.side,
              ['block', 'all'].includes(endContentEdgeCompensation) && styles.pulledBlock,
              ['inline', 'all'].includes(endContentEdgeCompensation) && styles.pulledInline,
            )}
          >
            {endContent}
            {onOpenChange && (
              <Button
                variant="ghost"
                isIconOnly
                label={closeLabel}
                tooltip={closeLabel}
                icon={<Icon icon="close" color="inherit" className={closeIconClass} />}
                onClick={() => onOpenChange(false)}
              />
            )}
          </div>
        )}
      </div>
    </LayoutHeader>
  )
}
