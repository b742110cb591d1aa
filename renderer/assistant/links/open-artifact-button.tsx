/*
 * Renders an icon button that opens in the dock what one tool call was about, or nothing when
 * there is no such thing. `artifactsOf` works out the reference from the call and the current run.
 */
import { PanelRightOpen } from 'lucide-react'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { Button } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { artifactLabel } from '../artifact-kinds.ts'
import { useRunIdentity } from '../cards/decisions/index.ts'
import { useOpenArtifact } from '../dock/index.ts'
import { artifactsOf } from './turn-artifacts.ts'

/** Beside the row of a call: opens what it has read or written. */
export function OpenArtifactButton({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const openArtifact = useOpenArtifact()
  // Only the first artifact counts: if that is a page or a novel, there is no button, even when a
  // dock artifact follows.
  const [artifact] = artifactsOf(item, run)
  if (artifact?.place !== 'dock') return null
  const { ref } = artifact
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={PanelRightOpen}
      label={`${t('ai.assistant.artifact.open')}: ${artifactLabel(ref, t)}`}
      tooltip={t('ai.assistant.artifact.open')}
      onClick={() => openArtifact(ref)}
      className="-my-1"
    />
  )
}
