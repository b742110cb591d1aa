import { Sparkles } from 'lucide-react'
import { Button } from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'
import { useAiAssistantStore } from './assistant-store.ts'
import { AttentionDot, attentionKeys, useRunAttention } from './attention/attention-dot.tsx'

/** Opens the pane, from a page on which the author may want it. */
export function AiAssistantEntryButton({ iconOnly = false }: { iconOnly?: boolean }) {
  const { t } = useTranslation()
  const { isOpen, openAssistant } = useAiAssistantStore()
  const attention = useRunAttention()
  if (isOpen) return null
  const name = t('nav.aiAssistant')
  const label = attention ? `${name} (${t(attentionKeys[attention])})` : name
  return (
    <Button
      variant="ghost"
      isIconOnly={iconOnly}
      icon={Sparkles}
      label={label}
      // The dot says it to the eye: its words would push aside what stands beside the button.
      tooltip={attention && label}
      endContent={attention && <AttentionDot attention={attention} className="absolute end-1 top-1" />}
      className="relative"
      data-ai-assistant-entry=""
      data-tour="ai-launcher"
      onClick={openAssistant}
    >
      {name}
    </Button>
  )
}
