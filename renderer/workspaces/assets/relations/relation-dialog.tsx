/*
 * Shows the form for a relation between two assets, either new or, with `edge`, an existing one.
 * The fields live in `unsaved`, not here: each input reads from it and hands its part of the
 * change back, and saving, ending or retracting is left to the caller's callbacks. While
 * `isPending` holds, the inputs for the relation's content are disabled and the dialog refuses to
 * close, so what is being sent stays as it is on screen.
 */
import { type FormEvent, useId } from 'react'
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import type { AssetSummary, RelationSummary } from '../../../../shared/story/index.ts'
import { Button, SegmentedControl, SegmentedControlItem } from '../../../kit/index.ts'
import {
  type Language,
  RequiredChoice,
  RestoredNotice,
  Selector,
  StatusMessage,
  TaskDialog,
  Textarea,
  Tooltip,
  type UnsavedForm,
  useTranslation,
} from '../../../shell/index.ts'
import { assetTypeIcons } from '../../../story/index.ts'
import { useChapterOptions } from '../form/chapter-options.ts'
import { peopleFirst } from './people-first.ts'
import { AssetRelationCombobox } from './relation-combobox.tsx'
import type { RelationForm } from './relation-form.ts'

interface RelationDialogProps {
  /** Absent for a new relation. */
  edge: RelationSummary | undefined
  /**
   * Offered at both ends, with people sorted to the front; the types also decide which relation
   * names are suggested.
   */
  assets: readonly Pick<AssetSummary, 'id' | 'name' | 'type'>[]
  chapters: readonly ChapterSummary[]
  /**
   * Goes to the name suggestions, which follow the novel's language, while the labels of the
   * dialog follow `t`.
   */
  language: Language
  unsaved: UnsavedForm<RelationForm>
  isPending: boolean
  /**
   * Takes the place of the general message about unseen text when both apply.
   */
  error: string | undefined
  onSave: () => void
  /**
   * Like `onRetract`, reachable only with an `edge`: a relation that is still being created has
   * nothing to end or take back.
   */
  onTerminate: () => void
  onRetract: () => void
  onClose: () => void
}

const LONGEST_DESCRIPTION = 2000

/** What one asset is to another, and from which chapter on. */
export function RelationDialog({
  edge,
  assets,
  chapters,
  language,
  unsaved,
  isPending,
  error,
  onSave,
  onTerminate,
  onRetract,
  onClose,
}: RelationDialogProps) {
  const { t } = useTranslation()
  // The submit button stands in the footer, outside the form element. This id joins the two
  // through the button's `form` attribute; without it the button would submit nothing.
  const formId = useId()
  const chapterOptions = useChapterOptions(chapters)
  const { fields: form, change } = unsaved
  // Set when the description has something that `unsaved` reports as unseen. It marks the text
  // area and, if there is no `error`, brings up the message at the end of the form.
  const unseen = unsaved.unseen.description
  // `verb` matters only for an existing relation, and the chapter field appears for a new relation
  // or for `record`, not for `revise`. A missing chapter is null in the form but an empty string
  // in the selector, so it is converted both ways.
  const { sourceAssetId, targetAssetId, description, verb, anchorChapterId } = form
  // An end that is not chosen yet, or whose asset is not in the list, counts as `custom`, so the
  // suggestions have a type to go by from the start.
  const typeOf = (assetId: string) => assets.find(({ id }) => id === assetId)?.type ?? 'custom'
  // Each entry names its field, its label and the field opposite, which lets one piece of code
  // draw both selectors and swap them. With A as source and B as target, choosing B as source also
  // writes A into the target. If the choice differs from the other end, only the one field
  // changes. Both are locked for an existing relation. `as const` keeps the field names as literal
  // types, so that they can index the form.
  const ends = [
    ['sourceAssetId', 'assets.form.sourceAsset', 'targetAssetId'],
    ['targetAssetId', 'assets.form.targetAsset', 'sourceAssetId'],
  ] as const
  // Without `preventDefault` the browser would submit the form itself and reload the page. The
  // test for `isPending` covers a submit that comes from the keyboard during a save, which would
  // otherwise send the relation twice.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!isPending) onSave()
  }
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={isPending ? 'required' : 'form'}
      title={t(edge ? 'assets.form.editRelation' : 'assets.form.createRelation')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // Any attempt to close ends up here, whatever value the dialog passes, and is ignored
        // during a save.
        if (!isPending) onClose()
      }}
      footer={
        <div className="flex flex-wrap items-center gap-2">
          {edge && (
            <>
              <Tooltip content={t('assets.form.terminateRelationHint')}>
                <Button
                  variant="ghost"
                  label={t('assets.form.terminateRelation')}
                  isDisabled={isPending}
                  onClick={onTerminate}
                  className="text-(--color-text-error)"
                />
              </Tooltip>
              <Tooltip content={t('assets.form.retractRelationHint')}>
                <Button
                  variant="ghost"
                  label={t('assets.form.retractRelation')}
                  isDisabled={isPending}
                  onClick={onRetract}
                  className="text-(--color-text-error)"
                />
              </Tooltip>
            </>
          )}
          <span className="grow" />
          <Button variant="ghost" label={t('common.cancel')} isDisabled={isPending} onClick={onClose} />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t(edge ? 'common.save' : 'common.create')}
            isLoading={isPending}
          />
        </div>
      }
    >
      <RestoredNotice form={unsaved} />
      <form id={formId} onSubmit={submit} className="flex flex-col gap-4">
        {edge && (
          <div className="flex flex-col gap-1.5">
            <SegmentedControl
              layout="fill"
              label={t('assets.form.editRelation')}
              value={verb}
              onChange={(value) => change({ verb: value === 'record' ? 'record' : 'revise' })}
            >
              <SegmentedControlItem value="revise" label={t('assets.workbench.stateVerbRevise')} />
              <SegmentedControlItem value="record" label={t('assets.workbench.stateVerbRecord')} />
            </SegmentedControl>
            <p className="text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
              {t(
                verb === 'revise'
                  ? 'assets.form.relationVerbReviseHint'
                  : 'assets.form.relationVerbChangeHint',
              )}
            </p>
          </div>
        )}
        <div className="flex gap-4 *:min-w-0 *:flex-1">
          {ends.map(([field, labelKey, otherEnd]) => (
            <RequiredChoice key={field} isMissing={!form[field]}>
              {(status) => (
                <Selector
                  label={t(labelKey)}
                  hasSearch
                  width="100%"
                  value={form[field]}
                  status={status}
                  isDisabled={isPending || edge !== undefined}
                  options={peopleFirst(assets).map(({ id, name, type }) => ({
                    value: id,
                    label: name,
                    icon: assetTypeIcons[type],
                  }))}
                  // Whoever stands at the other end changes places: nobody is related to themselves.
                  onChange={(assetId) =>
                    change({
                      [field]: assetId,
                      ...(assetId === form[otherEnd] && { [otherEnd]: form[field] }),
                    })
                  }
                />
              )}
            </RequiredChoice>
          ))}
        </div>
        <AssetRelationCombobox
          width="100%"
          sourceType={typeOf(sourceAssetId)}
          targetType={typeOf(targetAssetId)}
          language={language}
          value={form}
          isDisabled={isPending}
          onChange={(relation) => change(relation)}
        />
        <Textarea
          label={t('assets.form.relationDescriptionLabel')}
          placeholder={t('assets.form.relationDescriptionPlaceholder')}
          width="100%"
          rows={3}
          maxLength={LONGEST_DESCRIPTION}
          value={description}
          unseen={unseen}
          isDisabled={isPending}
          onChange={(text) => change({ description: text })}
        />
        {(!edge || verb === 'record') && (
          <Selector
            label={t('assets.form.relationAnchorLabel')}
            hasSearch
            width="100%"
            value={anchorChapterId ?? ''}
            isDisabled={isPending}
            options={chapterOptions}
            onChange={(chapterId) => change({ anchorChapterId: chapterId || null })}
          />
        )}
        {(error || unseen) && <StatusMessage tone="error">{error ?? t('common.unseen')}</StatusMessage>}
      </form>
    </TaskDialog>
  )
}
