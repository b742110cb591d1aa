import type { LucideIcon } from 'lucide-react'
import { createContext, type ReactNode, useContext } from 'react'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { Icon, type IconColor } from '../../kit/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { Disclosure } from '../transcript/disclosure.tsx'
import { keepReadingPlace, readingPlaceOf } from './reading-places.ts'
import { toolIcon, toolLabelKey } from './registry.ts'
import { toolStageKey } from './tool-stage.ts'

interface ToolDisclosureProps {
  item: ToolItem
  /** What was done, in the author's words; otherwise the tool's name. */
  label?: ReactNode
  /** How it ended, in place of the tool's sign. */
  sign?: { icon: LucideIcon; color: IconColor }
  /** Also a result can tell of a failure. */
  hasFailed?: boolean
  /** Says how the call stands, where the label doesn't. */
  hasStage?: boolean
  trailing?: ReactNode
  /** Below the row, to be read without opening it. */
  note?: ReactNode
  defaultOpen?: boolean
  children?: ReactNode
}

/** What can be done with what a call has made, beside its row. */
export const ToolActionContext = createContext<(item: ToolItem) => ReactNode>(() => null)

/** The row of one call: its sign, its name, how it stands, and behind it what the card has to say. */
export function ToolDisclosure({
  item,
  label,
  sign,
  hasFailed,
  hasStage = true,
  trailing,
  note,
  defaultOpen,
  children,
}: ToolDisclosureProps) {
  const { t } = useTranslation()
  const { toolName, state } = item
  const labelKey = toolStageKey(state)
  const isError = hasFailed ?? state === 'error'
  // An open question or proposal has ended with its run; whatever else was left was not begun.
  const hasEndedOpen = item.interaction?.status === 'interrupted'
  const isUnexecuted = state === 'unexecuted' && !hasEndedOpen
  const stage = isError
    ? 'ai.assistant.tool.stage.failed'
    : hasEndedOpen
      ? 'ai.assistant.tool.stage.interrupted'
      : isUnexecuted
        ? 'ai.assistant.tool.unexecuted'
        : labelKey
  // What the author has refused stays as clear as what they have approved.
  const isDimmed = isUnexecuted && !item.interaction
  return (
    <div data-tool-state={state} className={cn(isDimmed && 'opacity-55')}>
      <Disclosure
        icon={
          <Icon icon={sign?.icon ?? toolIcon(toolName)} color={sign?.color} size="sm" className="shrink-0" />
        }
        label={<span className="wrap-anywhere">{label ?? t(toolLabelKey(toolName))}</span>}
        trailing={
          <>
            {hasStage && stage && (
              <span className={cn('shrink-0', isError && 'text-(--color-text-error)')}>{t(stage)}</span>
            )}
            {trailing}
          </>
        }
        action={useContext(ToolActionContext)(item)}
        defaultOpen={readingPlaceOf(item.id).isOpen ?? defaultOpen}
        onToggle={(isOpen) => keepReadingPlace(item.id, { isOpen })}
      >
        {children}
      </Disclosure>
      {note && (
        <p className="ps-5 text-(length:--text-supporting-size) leading-5 wrap-anywhere whitespace-pre-wrap text-(--color-text-secondary)">
          {note}
        </p>
      )}
    </div>
  )
}
