/*
 * Renders a command's shown name, its slash form and up to six lines of its description. The badge
 * goes to commands that may stand beside other text; one with refuseBeside is a whole message by
 * itself and gets none.
 */
import { WandSparkles } from 'lucide-react'
import { Badge } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import type { InvocableCommand } from './queries.ts'

/** What a command does. */
export function CommandPreview({ command }: { command: InvocableCommand }) {
  const { t } = useTranslation()
  const { name, displayName, description, refuseBeside } = command
  return (
    <>
      <p className="flex items-center gap-2">
        <span className="min-w-0 grow truncate">{displayName}</span>
        {!refuseBeside && <Badge icon={WandSparkles} label={t('ai.assistant.composer.refTypeSkill')} />}
      </p>
      <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">/{name}</p>
      <p className="mt-1 line-clamp-6 wrap-anywhere whitespace-pre-wrap">{description}</p>
    </>
  )
}
