/*
 * Draws one helper as a single button: a spinner or an icon, its title, its status and, where
 * there is one, the reason it stopped. A click opens the helper as an artifact of kind 'subagent',
 * found again by its id.
 */
import { Bot } from 'lucide-react'
import type { SubagentSummary } from '../../../shared/subagents/index.ts'
import { Icon, Spinner } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
// Not through the door: the viewers behind it draw cards themselves.
import { useOpenArtifact } from '../dock/use-open-artifact.ts'
import { HelperReason, HelperStatus } from './helper-status.tsx'

/** One helper, and how it stands now. It leads to what the helper does. */
export function HelperLine({ helper, onOpen }: { helper: SubagentSummary; onOpen?: () => void }) {
  const { t } = useTranslation()
  const openArtifact = useOpenArtifact()
  const { id, label, status } = helper
  // Only a missing label is replaced; an empty one stays empty. The artifact opens under this same
  // title.
  const title = label ?? t('ai.assistant.subagent.title')
  return (
    <button
      type="button"
      title={t('ai.assistant.subagent.open')}
      onClick={() => {
        // Runs before the artifact opens, so an onOpen that throws keeps it from opening.
        onOpen?.()
        openArtifact({ kind: 'subagent', id, title })
      }}
      className="flex max-w-full flex-wrap items-center gap-x-2 rounded-(--radius-inner) text-start hover:text-(--color-text-accent)"
    >
      {status === 'running' ? (
        <span aria-hidden="true" className="flex">
          <Spinner size="sm" shade="subtle" />
        </span>
      ) : (
        <Icon icon={Bot} size="sm" color="secondary" className="shrink-0" />
      )}
      <span className="truncate">{title}</span>
      <HelperStatus helper={helper} />
      <HelperReason helper={helper} />
    </button>
  )
}
