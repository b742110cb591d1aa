import * as stylex from '@stylexjs/stylex'
import type { ElementType, HTMLAttributes, Ref } from 'react'
import { spacing } from '../tokens.stylex.ts'

interface VisuallyHiddenProps extends Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  as?: ElementType
  ref?: Ref<HTMLElement>
}

const styles = stylex.create({
  hidden: {
    position: 'absolute',
    top: spacing[0],
    insetInlineStart: spacing[0],
    width: 1,
    height: 1,
    margin: -1,
    padding: spacing[0],
    overflow: 'hidden',
    clip: 'rect(0,0,0,0)',
    whiteSpace: 'nowrap',
    borderStyle: 'none',
    pointerEvents: 'none',
    userSelect: 'none',
  },
})

/** Content for assistive technology only. Its class comes last: a caller cannot make it visible by accident. */
export function VisuallyHidden({ as: Element = 'span', ...attributes }: VisuallyHiddenProps) {
  return <Element {...attributes} {...stylex.props(styles.hidden)} />
}
