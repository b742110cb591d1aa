/*
 * Reads one skill by the artifact's id and shows its description above the rest of its texts, in
 * the page frame that artifacts share.
 */
import { useTranslation } from '../../../shell/index.ts'
import { SkillTexts, useSkill } from '../../../skills/index.ts'
import type { ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

/** What a skill tells the assistant. */
export function SkillArtifact({ artifact, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const read = useSkill(artifact.id)
  const name = read.value?.displayName ?? read.value?.name
  useCurrentTitle(artifact, name)
  // Until the skill is read its source is undefined, which also differs from 'built_in', so the
  // title shows at first and goes once the skill proves to be built in. The label is there either
  // way.
  const isAuthors = read.value?.source !== 'built_in'
  const label = name ?? artifact.title ?? t('ai.assistant.composer.refTypeSkill')
  return (
    <ArtifactPage title={isAuthors ? label : undefined} label={label} onClose={onClose}>
      <ArtifactContent read={read} goneKey="ai.assistant.artifact.gone">
        {({ description, ...texts }) => (
          <>
            <p className="mt-1 mb-5 wrap-anywhere text-(--color-text-secondary) select-text">{description}</p>
            <SkillTexts {...texts} />
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}
