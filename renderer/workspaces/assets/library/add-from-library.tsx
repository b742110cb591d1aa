/*
 * Lets a novel link assets from the wider library to itself through a searchable list of
 * checkboxes. The hook holds only whether the dialog is open, and the dialog holds the choice, the
 * progress and the failures. What the novel already has, and events, are taken out first, then the
 * search narrows the rest, and only the rows in view are drawn. Confirming sends one request after
 * another, reports what was added, and closes only if nothing failed.
 */
import { type ReactNode, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetDetail, AssetSummary } from '../../../../shared/story/index.ts'
import { Button, CheckboxInput, useWindowedRows } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  LoadingState,
  quillVane,
  RequiredChoice,
  RequiredFields,
  requireSignedInAccount,
  SearchInput,
  StatusMessage,
  TaskDialog,
  useTranslation,
} from '../../../shell/index.ts'
import { AssetAvatar, assetTypeLabelKeys } from '../../../story/index.ts'
import { useAssetLibrary } from './use-asset-library.ts'
import { useNovels } from './use-novels.ts'

interface AddingFromLibrary {
  /**
   * While undefined, the dialog is not rendered even after open has been called.
   */
  project: ProjectRecord | undefined
  /** What the novel has already. */
  assets: readonly AssetSummary[]
  /**
   * Gets the assets that have joined, also when others failed, and is not called when none did.
   */
  onAdded: (assets: AssetDetail[]) => void
}

/** The dialog in which a novel takes on what other novels have, or none. */
export function useAddingFromLibrary({ project, ...novel }: AddingFromLibrary): {
  open: () => void
  dialog: ReactNode
} {
  // Closing unmounts the dialog, so the next opening starts with no choice, no search words kept
  // in it and no old failure message.
  const [isOpen, setOpen] = useState(false)
  return {
    open: () => {
      if (requireSignedInAccount()) setOpen(true)
    },
    dialog: isOpen && project && (
      <AddFromLibraryDialog {...novel} project={project} onClose={() => setOpen(false)} />
    ),
  }
}

interface AddFromLibraryDialogProps extends AddingFromLibrary {
  project: ProjectRecord
  onClose: () => void
}

/**
 * Handed to useWindowedRows as the height of a row; a change to the row's padding, border or
 * avatar size bears on it.
 */
const ROW_HEIGHT = 53

function AddFromLibraryDialog({ project, assets, onAdded, onClose }: AddFromLibraryDialogProps) {
  const { t } = useTranslation()
  const library = useAssetLibrary(undefined)
  const novels = useNovels()
  // Ids stay chosen while a search hides their rows, and adding sends those hidden ones as well.
  const [chosenIds, setChosenIds] = useState<ReadonlySet<string>>(new Set())
  const [isPending, setPending] = useState(false)
  const [failedCount, setFailedCount] = useState(0)

  const known = new Set(assets.map(({ id }) => id))
  // An event has its place in the order and the eras of its own novel.
  const others = library.assets?.filter(({ id, type }) => type !== 'event' && !known.has(id))
  // Without a search result everything passes; with one, only its ids do. Of a, b and c with b
  // found, b alone is shown. While the library is still loading the list is empty, and it is told
  // apart from a truly empty one by others being undefined.
  const shown = others?.filter(({ id }) => library.found?.has(id) ?? true) ?? []
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: shown.length,
    rowHeight: ROW_HEIGHT,
  })

  // Changes a copy, because React would not render again for the same Set object.
  const choose = (id: string, isChosen: boolean) => {
    const next = new Set(chosenIds)
    if (isChosen) next.add(id)
    else next.delete(id)
    setChosenIds(next)
  }
  const choice = useRef<HTMLFormElement>(null)
  const add = async () => {
    // The form's own validity check stops an empty choice, which RequiredChoice is told of through
    // isMissing, before any request goes out.
    if (!choice.current?.reportValidity()) return
    // Pending disables the checkboxes and the cancel button, so the choice can't change while the
    // loop walks it.
    setPending(true)
    const added: AssetDetail[] = []
    // One request at a time, and a rejected one is passed over so that the rest still get their
    // turn. Nothing is noted for it: a failure shows later as an id missing from the added assets.
    for (const id of chosenIds) {
      const joining = { id, linkedProjectId: project.id, linkType: 'linked', scope: 'global' } as const
      await quillVane.updateAsset(joining).then(
        (asset) => added.push(asset),
        () => {},
      )
    }
    setPending(false)
    // If three are chosen and the second fails, two are reported through onAdded, the second stays
    // ticked, the count of failures is 1 and the dialog stays open. Pressing the button again then
    // tries only that one.
    const left = new Set([...chosenIds].filter((id) => !added.some((asset) => asset.id === id)))
    setChosenIds(left)
    setFailedCount(left.size)
    if (added.length > 0) onAdded(added)
    if (left.size === 0) onClose()
  }

  const renderRow = (asset: AssetSummary) => {
    const { id, name, type, projectId } = asset
    return (
      <CheckboxInput
        value={chosenIds.has(id)}
        isDisabled={isPending}
        onChange={(isChosen) => choose(id, isChosen)}
        className="[&>*]:items-center"
        label={
          <span className="flex items-center gap-3 py-1.5">
            <AssetAvatar asset={asset} className="size-9" />
            <span className="min-w-0">
              <span lang={novels.languageOf(projectId)} className="manuscript block truncate font-semibold">
                {name}
              </span>
              <span className="block truncate text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
                {[t(assetTypeLabelKeys[type]), novels.labelOf(projectId)].filter(Boolean).join(' · ')}
              </span>
            </span>
          </span>
        }
      />
    )
  }
  // Rows outside the view are stood in for by one empty item per stretch, as tall as the rows it
  // replaces, so the scroll length stays the same. The offset is added to from because rowProps
  // counts in the whole list, not in the slice.
  return (
    <TaskDialog
      isOpen
      size="lg"
      purpose={isPending ? 'required' : 'form'}
      title={t('assets.fromLibrary.open')}
      description={t('assets.fromLibrary.description')}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
      footer={
        <div className="flex items-center justify-end gap-2">
          {failedCount > 0 && (
            <StatusMessage tone="error" className="me-auto">
              {t('assets.fromLibrary.failed', { count: failedCount })}
            </StatusMessage>
          )}
          <Button variant="ghost" label={t('common.cancel')} isDisabled={isPending} onClick={onClose} />
          <Button
            variant="primary"
            label={t('assets.workbench.addRow')}
            isDisabled={!others?.length}
            isLoading={isPending}
            onClick={() => void add()}
          />
        </div>
      }
    >
      <SearchInput
        label={t('assets.toolbar.search')}
        placeholder={t('assets.toolbar.search')}
        value={library.query}
        onChange={library.setQuery}
        onClear={() => library.setQuery('')}
        hasAutoFocus
      />
      {library.error !== undefined && (
        <ErrorState className="py-4" retry={library.refresh}>
          {t('assets.workspace.loadFailed')}
        </ErrorState>
      )}
      {!others && library.error === undefined && (
        <Delayed>
          <LoadingState>{t('common.loading')}</LoadingState>
        </Delayed>
      )}
      {others && shown.length === 0 && (
        <p className="py-6 text-(--color-text-secondary)">
          {t(others.length === 0 ? 'assets.fromLibrary.empty' : 'assets.table.noMatches')}
        </p>
      )}
      <RequiredFields ref={choice} className="mt-2">
        <RequiredChoice isMissing={chosenIds.size === 0}>
          <ul ref={listRef}>
            {parts.flatMap(({ from, to, isDrawn }) =>
              isDrawn ? (
                shown.slice(from, to).map((asset, offset) => (
                  <li
                    key={asset.id}
                    {...rowProps(from + offset)}
                    className="not-first:border-t not-first:border-(--color-border)"
                  >
                    {renderRow(asset)}
                  </li>
                ))
              ) : (
                <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
              ),
            )}
          </ul>
        </RequiredChoice>
      </RequiredFields>
    </TaskDialog>
  )
}
