/*
 * Turns a selected passage into a story asset, or links the passage to an asset that exists
 * already. The form starts from the passage itself, and a model may fill it in once the author has
 * confirmed. Submitting stores the asset first and then the mention that ties it to the chapter,
 * whereas choosing a candidate stores only the mention. Both ways end the kept form and close the
 * dialog, but only after the link has succeeded, so a failure leaves everything that was filled
 * in.
 */
import { Link, Sparkles } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { AssetType } from '../../../../../shared/story/index.ts'
import { cutText } from '../../../../../shared/text/index.ts'
import { Button } from '../../../../kit/index.ts'
import {
  ConfirmDialog,
  describeModelFailure,
  quillVane,
  Selector,
  StatusMessage,
  Textarea,
  useAction,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../../../shell/index.ts'
import { ASSET_TYPE_ORDER, AssetAvatar, assetTypeLabelKeys } from '../../../../story/index.ts'
import { TagInput } from '../../../assets/form/fields/tag-input.tsx'
import type { NotedPassage } from './note-passage.ts'
import { OutlineDialog, TitleField } from './outline-dialog.tsx'

interface AssetFromPassageProps extends NotedPassage {
  projectId: string
  chapterId: string
  onClose: () => void
}

/**
 * Cuts the suggested name, and also the part of the passage that goes into the key of the kept
 * form.
 */
const NAME_CHARS = 40
const CANDIDATES = 8

/** Makes an asset of selected words, or says which one they speak of. */
export function AssetFromPassage({ projectId, chapterId, text, noteOf, onClose }: AssetFromPassageProps) {
  const { t } = useTranslation()
  // The key holds the chapter and the start of the passage, so what was written is found again
  // when the same words are opened once more.
  const form = useUnsavedForm(`quillVane_passageAsset:${chapterId}:${text.slice(0, NAME_CHARS)}`, {
    type: 'character' as AssetType,
    name: cutText(text, NAME_CHARS),
    coreSetting: text,
    tags: [] as string[],
  })
  const { type, name, coreSetting, tags } = form.fields
  // An empty list stands in until the read has answered, so the form can be used without waiting
  // for candidates.
  const { value: candidates = [] } = useRead(
    `assets of a passage:${chapterId}:${text}`,
    () => quillVane.matchAssetsForText({ projectId, chapterId, text, limit: CANDIDATES }),
    { shows: ['assets'], projectId },
  )
  // `start` and `end` count within the passage, and `noteOf` turns them into places in the
  // chapter. For "Anna slept", 0 and 4 give the mention text "Anna"; without them the whole
  // passage is linked.
  const link = (assetId: string, start = 0, end = text.length) =>
    quillVane.createAssetMention({
      projectId,
      chapterId,
      assetId,
      mentionText: text.slice(start, end),
      ...noteOf(start, end),
    })

  /** Where only the link has failed, the next press makes no second one, but corrects the first. */
  const madeId = useRef<string>(undefined)
  // Its result is that of the link, an object, which tells `OutlineDialog` that it may end the
  // form and close. When the link throws, the dialog stays and `madeId` is already set.
  const create = async () => {
    // A setting left blank falls back to the passage, so an asset is not stored without one.
    const asset = { type, name: name.trim(), coreSetting: coreSetting.trim() || text, tags }
    if (madeId.current === undefined) {
      const made = await quillVane.createAsset({ ...asset, projectId, scope: 'project', importance: 3 })
      madeId.current = made.id
    } else await quillVane.updateAsset({ ...asset, id: madeId.current })
    return link(madeId.current)
  }
  // A candidate may come with the stretch that matched. Null offsets become undefined so that the
  // defaults of `link` apply, while an offset of 0 is kept.
  const linking = useAction(async ({ asset, textRangeStart, textRangeEnd }: (typeof candidates)[number]) => {
    await link(asset.id, textRangeStart ?? undefined, textRangeEnd ?? undefined)
    form.end()
    onClose()
  }, 'editor.assetTool.linkFailed')

  // The running draft sees only the fields of the render it was started from. This ref is renewed
  // after each render, so the two can be compared once the model has answered.
  const latest = useRef(form.fields)
  useEffect(() => {
    latest.current = form.fields
  })
  const [failure, setFailure] = useState<string>()
  const [isAsking, setAsking] = useState(false)
  // The question closes before the request starts, and an earlier failure is cleared so that it
  // does not stand beside a new attempt.
  const drafting = useAction(async () => {
    setAsking(false)
    setFailure(undefined)
    try {
      const draft = await quillVane.extractAssetDraftFromText({ projectId, text, assetType: type })
      // What its author has written meanwhile stays.
      const isLeft = (field: 'name' | 'coreSetting') => latest.current[field] === form.fields[field]
      // A name or setting untouched since the request is replaced, even if it was typed before it.
      // Tags are replaced outright, which loses nothing because their input is disabled while the
      // draft is pending.
      form.change({
        tags: draft.tags,
        ...(isLeft('name') && { name: draft.name }),
        ...(isLeft('coreSetting') && { coreSetting: draft.coreSetting }),
      })
    } catch (error) {
      const said = await describeModelFailure(error)
      // A failure without a description of its own is thrown on, and `useAction` then reports it
      // under the general message.
      if (said === undefined) throw error
      setFailure(said)
    }
  }, 'editor.assetTool.extractFailed')
  const error = failure ?? drafting.error ?? linking.error

  return (
    <OutlineDialog
      title={t('editor.rewrite.addToReference')}
      submitLabel={t('editor.chapter.createButton')}
      form={form}
      failureKey="assets.workspace.createAssetError"
      isBusy={drafting.isPending || linking.isPending}
      hasWritten={form.changes.coreSetting !== undefined}
      save={create}
      onClose={onClose}
    >
      {candidates.length > 0 && (
        <ul aria-label={t('editor.assetTool.candidates')} className="flex flex-col gap-1">
          {candidates.map((candidate) => (
            <li key={candidate.asset.id} className="flex items-center gap-2">
              <AssetAvatar asset={candidate.asset} />
              <span className="manuscript min-w-0 grow truncate">{candidate.asset.name}</span>
              <Button
                variant="ghost"
                size="sm"
                icon={Link}
                label={t('editor.assetTool.link', { name: candidate.asset.name })}
                isDisabled={linking.isPending}
                onClick={() => void linking.run(candidate)}
              >
                {t('editor.assetTool.linkShort')}
              </Button>
            </li>
          ))}
        </ul>
      )}
      <TitleField
        label={t('assets.table.name')}
        placeholder=""
        value={name}
        onChange={(value) => form.change({ name: value })}
      />
      <div className="flex items-end justify-between gap-2">
        <Selector
          label={t('assets.workbench.typeLabel')}
          value={type}
          options={ASSET_TYPE_ORDER.map((value) => ({ value, label: t(assetTypeLabelKeys[value]) }))}
          onChange={(value) => form.change({ type: value as AssetType })}
        />
        <Button
          variant="secondary"
          icon={Sparkles}
          label={t('editor.assetTool.extract')}
          isLoading={drafting.isPending}
          onClick={() => setAsking(true)}
        />
      </div>
      <Textarea
        label={t('assets.detail.coreSetting')}
        width="100%"
        autoSize
        value={coreSetting}
        onChange={(value) => form.change({ coreSetting: value })}
      />
      <TagInput
        label={t('assets.workbench.tagsLabel')}
        placeholder={t('assets.workbench.tagsPlaceholder')}
        value={tags}
        isDisabled={drafting.isPending}
        onValueChange={(value) => form.change({ tags: value })}
      />
      {error && <StatusMessage tone="error">{error}</StatusMessage>}
      <ConfirmDialog
        open={isAsking}
        title={t('editor.assetTool.extract')}
        description={t('editor.assetTool.extractConfirm')}
        confirmLabel={t('editor.assetTool.extract')}
        cancelLabel={t('common.cancel')}
        onConfirm={() => void drafting.run()}
        onCancel={() => setAsking(false)}
      />
    </OutlineDialog>
  )
}
