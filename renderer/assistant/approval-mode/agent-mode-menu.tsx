/*
 * Shows the approval mode as a menu button, with the modes to choose from and below them the
 * permissions that can be taken back. It keeps no state: `useComposerAgentMode` supplies the
 * values, and each choice goes back to it through `change` or `askAgain`. While the hook reports
 * an error, a retry button takes the place of the menu.
 */
import { ShieldCheck, Undo2, Zap } from 'lucide-react'
import { type AgentSettings, TOOLS, type ToolRow } from '../../../shared/assistant/index.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuDivider,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from '../../kit/index.ts'
import { ErrorState, useTranslation } from '../../shell/index.ts'
import { toolLabelKey } from '../cards/registry.ts'
import { useComposerAgentMode } from './use-agent-mode.ts'

/**
 * `satisfies` checks the modes against the settings type and still keeps them as literals, from
 * which the translation keys below are built.
 */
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
  const { mode, error, isBusy, change, retry, allowed, askAgain, refresh } = useComposerAgentMode(
    sessionId,
    isDraft,
  )
  // One button serves a failed load and a failed save, since `retry` clears the errors of both
  // actions and reads again.
  if (error) {
    return (
      <ErrorState action={<Button size="sm" variant="ghost" label={t('common.retry')} onClick={retry} />}>
        {error}
      </ErrorState>
    )
  }
  // Until the settings arrive there is no mode, so the button carries the general title and is
  // disabled. Permissions are stored as capabilities, not tools: each row borrows the name of the
  // first tool in `TOOLS` that has the capability.
  return (
    <DropdownMenu
      placement="above"
      alignment="start"
      // A card in this or another window may have allowed something since.
      onOpenChange={(isOpen) => {
        if (isOpen) refresh()
      }}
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
          // Looking the value up turns it into a known mode. Picking the mode that already holds
          // stores nothing.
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
            description={
              <span className="block w-52 whitespace-normal">{t(`ai.assistant.agentMode.${value}Desc`)}</span>
            }
          />
        ))}
      </DropdownMenuRadioGroup>
      {allowed.length > 0 && <DropdownMenuDivider />}
      {allowed.map((capability) => (
        <DropdownMenuItem
          key={capability}
          icon={Undo2}
          label={t('ai.assistant.agentMode.askAgain')}
          description={t('ai.assistant.agentMode.allowed', { tool: t(toolLabelKey(toolWith(capability))) })}
          onClick={() => askAgain(capability)}
        />
      ))}
    </DropdownMenu>
  )
}

/** The author has allowed it on a card of this tool. */
const toolWith = (capability: string): string =>
  Object.entries<ToolRow>(TOOLS).find(([, row]) => row.capability === capability)?.[0] ?? ''
