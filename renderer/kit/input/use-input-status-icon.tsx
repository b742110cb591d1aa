/*
 * Turns an input's status into an icon and, where the message goes into a tooltip, into a
 * focusable button around that icon with an id for `aria-describedby`. Hover and focus are left to
 * the tooltip hook; a small tap state beside it overrides `isOpen` on devices without hover. The
 * caller places the icon and puts the id on its input.
 */
import * as stylex from '@stylexjs/stylex'
import { useEffect, useState, type ReactNode } from 'react'
import { focusOutlineProps } from '../focus/outline.ts'
import { isShown } from '../hooks/is-shown.ts'
import type { ControlSize } from '../hooks/size.ts'
import { Icon } from '../icon/icon.tsx'
import { useTranslator } from '../messages/provider.tsx'
import { themeProps } from '../theme/theme-props.ts'
import { radius, spacing } from '../tokens.stylex.ts'
import { useTooltip } from '../tooltip/use-tooltip.tsx'

export type InputStatusType = 'warning' | 'error' | 'success'

export interface InputStatus {
  type: InputStatusType
  message?: ReactNode
}

export interface InputStatusIconOptions {
  status?: InputStatus
  /** Where the message stands: under the input, apart from it, or in a tooltip on the icon. */
  statusVariant?: 'attached' | 'detached' | 'tooltip'
  isInGroup?: boolean
  size?: ControlSize
}

const styles = stylex.create({
  button: {
    display: 'inline-flex',
    flexShrink: 0,
    padding: spacing['0_5'],
    borderStyle: 'none',
    borderRadius: radius.inner,
    backgroundColor: 'transparent',
    cursor: 'default',
  },
})

/** The status icon at the end of an input, and the id by which the input is described through it. */
export function useInputStatusIcon({
  status,
  statusVariant = 'attached',
  isInGroup = false,
  size = 'md',
}: InputStatusIconOptions): { statusIcon: ReactNode; describedBy: string | undefined } {
  const translate = useTranslator()
  // A tooltip variant with nothing to show counts as no tooltip, so the result is a bare icon and
  // no empty button to tab to.
  const hasTooltip = statusVariant === 'tooltip' && isShown(status?.message)
  const tap = useTapOpen()
  const tooltip = useTooltip({ placement: 'above', isEnabled: hasTooltip, isOpen: tap.isOpen })

  // Stands below the hooks on purpose: they must run in the same order on each render, whether or
  // not there is a status.
  if (!status || isInGroup || statusVariant === 'detached') {
    return { statusIcon: undefined, describedBy: undefined }
  }
  const { className, ...themed } = themeProps('input-status-icon', { size, status: status.type })
  const icon = <Icon icon={status.type} size={size} color={status.type} className={className} {...themed} />
  // No id here, since this icon carries no message that the input could be described by.
  if (!hasTooltip) return { statusIcon: icon, describedBy: undefined }
  return {
    statusIcon: (
      <>
        <button
          ref={tooltip.ref}
          type="button"
          aria-label={translate(`@velmor.input.statusButton.${status.type}`)}
          aria-describedby={tooltip.describedBy}
          onClick={tap.toggle}
          onBlur={tap.release}
          {...focusOutlineProps.focusVisible(styles.button)}
        >
          {icon}
        </button>
        {tooltip.renderTooltip(status.message)}
      </>
    ),
    describedBy: tooltip.describedBy,
  }
}

/** Without hover a tap holds the tooltip open and the next one closes it; leaving the button lets go of both. */
function useTapOpen() {
  // `undefined` leaves the tooltip to itself, `true` holds it open and `false` holds it shut.
  const [isOpen, setOpen] = useState<boolean>()
  const isHeld = isOpen === true

  // The key listener exists only while a tap holds the tooltip open. Escape goes back to
  // `undefined`, not `false`, so later hover or focus is not blocked.
  useEffect(() => {
    if (!isHeld) return undefined
    const release = (event: KeyboardEvent) => {
      if (event.key === 'Escape') setOpen(undefined)
    }
    document.addEventListener('keydown', release)
    return () => document.removeEventListener('keydown', release)
  }, [isHeld])

  return {
    isOpen,
    toggle: () => {
      // Taps run `undefined`, `true`, `false`, `true`. Where the device can hover, a click changes
      // nothing.
      if (window.matchMedia('(hover: none)').matches) setOpen((held) => held !== true)
    },
    release: () => setOpen(undefined),
  }
}
