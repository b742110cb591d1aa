import type { ReactNode } from 'react'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { Icon } from '../../kit/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { Disclosure } from '../transcript/disclosure.tsx'
import { toolIcon, toolLabelKey } from './registry.ts'
import { toolStage } from './tool-stage.ts'

interface ToolDisclosureProps {
  item: ToolItem
  /** What was done, in the author's words; otherwise the tool's name. */
  label?: ReactNode
  /** Also a result can tell of a failure. */
  hasFailed?: boolean
  trailing?: ReactNode
  children?: ReactNode
}

/** The row of one call: its sign, its name, how it stands, and behind it what the card has to say. */
export function ToolDisclosure({ item, label, hasFailed, trailing, children }: ToolDisclosureProps) {
  const { t } = useTranslation()
  const { toolName, state } = item
  const { labelKey } = toolStage(state)
  const isError = hasFailed ?? state === 'error'
  const isUnexecuted = state === 'unexecuted' && !item.interaction
  const stage = isError
    ? 'ai.assistant.tool.stage.failed'
    : isUnexecuted
      ? 'ai.assistant.tool.unexecuted'
      : labelKey
  return (
    <div data-tool-state={state} className={cn(isUnexecuted && 'opacity-55')}>
      <Disclosure
        icon={<Icon icon={toolIcon(toolName)} size="sm" className="shrink-0" />}
        label={<span className="wrap-anywhere">{label ?? t(toolLabelKey(toolName))}</span>}
        trailing={
          <>
            {stage && (
              <span className={cn('shrink-0', isError && 'text-(--color-text-error)')}>{t(stage)}</span>
            )}
            {trailing}
          </>
        }
      >
        {children}
      </Disclosure>
    </div>
  )
}
