/*
 * Shows the name and type of an asset at once from the props, and adds its core setting when the
 * full record has been read. A failed read costs only that text: an error with a retry appears,
 * while the heading and the button to the library need nothing but the props.
 */
import { SquareArrowOutUpRight } from 'lucide-react'
import type { AssetNames } from '../../../shared/story/index.ts'
import { Badge, Button } from '../../kit/index.ts'
import { ErrorState, quillVane, useOpenProjectArtifact, useRead, useTranslation } from '../../shell/index.ts'
import { assetTypeIcons, assetTypeLabelKeys, assetTypeTint } from '../../story/index.ts'

interface MentionCardProps {
  asset: AssetNames
  projectId: string
  /**
   * Goes into `lang` on the name and the core setting; the labels come from `t` instead.
   */
  language: string
}

/** Who or what is named, in a few lines, and the way to the rest. */
export function MentionCard({ asset: { id, type, names }, projectId, language }: MentionCardProps) {
  const { t } = useTranslation()
  const openArtifact = useOpenProjectArtifact()
  // The key holds project and asset, so each pair has its own read. The value may be missing,
  // hence `asset?.` below.
  const {
    value: asset,
    error,
    refresh,
  } = useRead(`asset:${projectId}:${id}`, () => quillVane.getAsset({ id, projectId }), {
    shows: ['assets'],
    projectId,
  })
  return (
    <>
      <h2 className="flex items-center gap-2">
        <span lang={language} className="manuscript min-w-0 truncate text-base leading-6">
          {names[0]}
        </span>
        <Badge
          variant={assetTypeTint[type]}
          icon={assetTypeIcons[type]}
          label={t(assetTypeLabelKeys[type])}
        />
      </h2>
      {asset?.coreSetting && (
        <p lang={language} className="line-clamp-4 leading-5 wrap-anywhere whitespace-pre-line">
          {asset.coreSetting}
        </p>
      )}
      {error !== undefined && <ErrorState retry={refresh}>{t('common.loadFailed')}</ErrorState>}
      <Button
        variant="ghost"
        size="sm"
        icon={SquareArrowOutUpRight}
        label={t('editor.mention.openInLibrary')}
        className="-ms-2 mt-1 self-start"
        onClick={() => openArtifact({ projectId, kind: 'asset', artifactId: id })}
      />
    </>
  )
}
