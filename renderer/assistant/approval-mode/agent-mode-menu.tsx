import { ShieldCheck, Zap } from 'lucide-react'
import type { AgentSettings } from '../../../shared/assistant/index.ts'
import { DropdownMenu, DropdownMenuRadioGroup, DropdownMenuRadioItem } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { useComposerAgentMode } from './use-agent-mode.ts'

const MODES = [
  { mode: 'manual', icon: ShieldCheck },
  { mode: 'auto', icon: Zap },
] as const satisfies readonly { mode: AgentSettings['approvalMode']; icon: unknown }[]

interface AgentModeMenuProps {
  sessionId: string
  /** Not stored yet: what is chosen holds from its first message on. */
  isDraft: boolean
}

/** Whether the assistant asks before it changes something. */
export function AgentModeMenu({ sessionId, isDraft }: AgentModeMenuProps) {
  const { t } = useTranslation()
  const { mode, error, isBusy, change, retry } = useComposerAgentMode(sessionId, isDraft)
  if (error) {
    return (
      <span role="alert" className="text-(length:--text-supporting-size) text-(--color-text-error)">
        {error}{' '}
        <button type="button" onClick={retry} className="cursor-pointer underline">
          {t('common.retry')}
        </button>
      </span>
    )
  }
  return (
    <DropdownMenu
      menuWidth={240}
      button={{
        variant: 'ghost',
        size: 'sm',
        label: mode ? t(`ai.assistant.agentMode.${mode}`) : t('ai.assistant.agentMode.title'),
        tooltip: t('ai.assistant.agentMode.title'),
        isDisabled: isBusy,
      }}
    >
      <DropdownMenuRadioGroup
        label={t('ai.assistant.agentMode.title')}
        value={mode}
        onChange={(value) => {
          const chosen = MODES.find((known) => known.mode === value)
          if (chosen && chosen.mode !== mode) change(chosen.mode)
        }}
      >
        {MODES.map(({ mode: value, icon }) => (
          <DropdownMenuRadioItem
            key={value}
            value={value}
            icon={icon}
            label={t(`ai.assistant.agentMode.${value}`)}
            description={t(`ai.assistant.agentMode.${value}Desc`)}
          />
        ))}
      </DropdownMenuRadioGroup>
    </DropdownMenu>
  )
}
