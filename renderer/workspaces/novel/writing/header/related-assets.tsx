/*
 * Lists the assets that a chapter is linked to and, below them, the candidates that its text
 * suggests. A single read brings both lists, and confirming a candidate stores a mention and then
 * reads again, so the lists follow what is stored and are not edited in place. A name in either
 * list opens that asset, while the button in the header opens the assets without choosing one.
 */
import { Link, Shapes } from 'lucide-react'
import type { ReactNode } from 'react'
import type { AssetMatchCandidate } from '../../../../../shared/story/index.ts'
import { Button, Heading, Text } from '../../../../kit/index.ts'
import {
  ErrorState,
  quillVane,
  settleEditors,
  useAction,
  useOpenProjectArtifact,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'

interface RelatedAssetsProps {
  projectId: string
  chapterId: string
  language: string
}

/** Whom and what of the story world the chapter is linked to, and what its text seems to speak of. */
export function RelatedAssets({ projectId, chapterId, language }: RelatedAssetsProps) {
  const { t } = useTranslation()
  const { value, error, refresh } = useRead(
    `related assets:${chapterId}`,
    async () => {
      // The query below gets the chapter's id and no text, so the editors settle first; otherwise
      // the answer could lag behind what is on the page.
      await settleEditors()
      return quillVane.getRelatedAssets({ id: chapterId })
    },
    { shows: ['assets', 'ledger', 'prose'], projectId },
  )
  // Takes the asset out of the candidate and leaves the matched text and its range in `match`.
  // Because it runs as an action, a failure turns up in `linking.error`, and while one link is
  // pending the link buttons of all candidates are disabled.
  const linking = useAction(async ({ asset, ...match }: AssetMatchCandidate) => {
    // `||` and not `??`, so that an empty `matchedText` also falls back to the name: '' for an
    // asset called 'Lamp' is stored as 'Lamp'.
    await quillVane.createAssetMention({
      projectId,
      chapterId,
      assetId: asset.id,
      mentionText: match.matchedText || asset.name,
      textRangeStart: match.textRangeStart,
      textRangeEnd: match.textRangeEnd,
    })
    // Reads inside the action, after the mention is stored, so that the lists can take in the new
    // link.
    await refresh()
  }, 'common.actionFailed')
  const openArtifact = useOpenProjectArtifact()

  // Both lists are empty until the first answer arrives. That is why the empty note below also
  // asks for `value`: without it, the note would show while the read is still under way.
  const { relatedAssets: linked = [], candidateRelatedAssets: candidates = [] } = value ?? {}
  // One place serves both failures, and a failed link goes before a failed read. It gets no retry,
  // because `refresh` would read the lists again and not repeat the link.
  return (
    <section>
      <header className="flex items-center justify-between gap-2">
        <Heading level={4} accessibilityLevel={2}>
          {t('editor.sidePanel.relatedAssets')}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Shapes}
          label={t('shortcuts.cmd.openReferenceLibrary')}
          onClick={() => openArtifact({ projectId, kind: 'asset' })}
        />
      </header>
      {value && linked.length + candidates.length === 0 && (
        <p className="pt-2 text-(--color-text-secondary)">{t('editor.sidePanel.assetSyncEmpty')}</p>
      )}
      <AssetNames caption={t('editor.sidePanel.linked')} count={linked.length}>
        {linked.map(({ id, name }) => (
          <li key={id}>
            <AssetLink projectId={projectId} asset={{ id, name }} language={language} />
          </li>
        ))}
      </AssetNames>
      <AssetNames caption={t('editor.sidePanel.mayAppear')} count={candidates.length}>
        {candidates.map((candidate) => (
          <li key={candidate.asset.id} className="flex min-h-7 items-center justify-between gap-2">
            <AssetLink projectId={projectId} asset={candidate.asset} language={language} />
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={Link}
              label={t('editor.sidePanel.confirmLink', { name: candidate.asset.name })}
              isDisabled={linking.isPending}
              onClick={() => void linking.run(candidate)}
            />
          </li>
        ))}
      </AssetNames>
      {(linking.error || error !== undefined) && (
        <ErrorState className="mt-2" retry={linking.error ? undefined : refresh}>
          {linking.error ?? t('editor.sidePanel.assetsLoadFailed')}
        </ErrorState>
      )}
    </section>
  )
}

interface AssetLinkProps {
  projectId: string
  asset: { id: string; name: string }
  language: string
}

/**
 * `lang` marks the name with the language passed in, so the browser can choose glyphs and line
 * breaks for it and not for the interface around it.
 */
function AssetLink({ projectId, asset, language }: AssetLinkProps) {
  const openArtifact = useOpenProjectArtifact()
  return (
    <button
      type="button"
      lang={language}
      onClick={() => openArtifact({ projectId, kind: 'asset', artifactId: asset.id })}
      className="manuscript text-start leading-7 wrap-anywhere hover:underline"
    >
      {asset.name}
    </button>
  )
}

interface AssetNamesProps {
  caption: string
  count: number
  children: ReactNode
}

function AssetNames({ caption, count, children }: AssetNamesProps) {
  // Drops the caption together with the list, so no heading with a count of 0 is left standing.
  if (count === 0) return null
  return (
    <div className="mt-2">
      <Text type="supporting" as="p">{`${caption} · ${count}`}</Text>
      <ul>{children}</ul>
    </div>
  )
}
