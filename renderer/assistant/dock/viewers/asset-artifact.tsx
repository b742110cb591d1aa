/*
 * Reads one asset by its id and shows it in a dock page, with a button that opens it in its
 * project. The tab's reference bridges the time until the read is done: its title and its type,
 * where it has them, stand in for those of the asset. ArtifactContent then picks between the
 * asset, the notice that it is gone and the failed read.
 */
import { SquareArrowOutUpRight } from 'lucide-react'
import type { AssetType } from '../../../../shared/story/index.ts'
import { Button } from '../../../kit/index.ts'
import { quillVane, useOpenProjectArtifact, useRead, useTranslation } from '../../../shell/index.ts'
import { AssetDetailView, assetTypeLabelKeys, renderTypedDetail } from '../../../story/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useNovelLanguage } from '../../cards/novel-language.tsx'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

export interface AssetRef extends ArtifactTabRef {
  assetType?: AssetType
}

/** Somebody or something of the story, as its author has written it down. */
export function AssetArtifact({ artifact, onClose }: ArtifactViewerProps<AssetRef>) {
  const { id, projectId, assetType } = artifact
  const { t } = useTranslation()
  const language = useNovelLanguage()
  const openProjectArtifact = useOpenProjectArtifact()
  // A tab without a project leaves the field out of the request, and the asset is then asked for
  // by its id alone.
  const read = useRead(
    `dock-asset:${projectId}:${id}`,
    () => quillVane.getAsset({ id, ...(projectId && { projectId }) }),
    { shows: ['assets', 'relationships', 'ledger'], projectId },
  )
  useCurrentTitle(artifact, read.value?.name)
  // The type that was read wins over the one the tab brought along, and with neither the page
  // bears a general label.
  const type = read.value?.type ?? assetType
  // Here the tab's own project comes first. With no project from either side there is no button;
  // with the tab's alone it is drawn, but stays disabled until the asset is read.
  const home = projectId ?? read.value?.projectId
  return (
    <ArtifactPage
      label={t(type ? assetTypeLabelKeys[type] : 'ai.assistant.artifact.assetTitle')}
      title={read.value?.name ?? artifact.title}
      language={language}
      onClose={onClose}
      actions={
        home && (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={SquareArrowOutUpRight}
            label={t('ai.assistant.approval.openInAssets')}
            isDisabled={!read.value}
            onClick={() => openProjectArtifact({ projectId: home, kind: 'asset', artifactId: id })}
          />
        )
      }
    >
      <ArtifactContent read={read} goneKey="ai.assistant.artifact.gone">
        {(asset) => (
          <div lang={language} className="mt-2 flex flex-col gap-5 select-text">
            <AssetDetailView asset={asset} isNamed>
              {renderTypedDetail(asset, t)}
            </AssetDetailView>
          </div>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}
