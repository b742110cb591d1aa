/*
 * Shows the eras of a project as one line of names and opens a form in which they can be named,
 * added, removed and reordered. Opening takes up drafts that were kept unsaved, or else copies the
 * eras that were read. Each change goes to the component's state and to the unsaved store
 * together, along with the eras as they were at opening. Saving reads the stored eras anew, merges
 * the three versions, writes the result, refreshes the list and then closes the form.
 */
import { ArrowDown, ArrowUp, ChevronDown, ChevronRight, Plus } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import type { StoryEra } from '../../../../shared/story/index.ts'
import { Button, Heading, Icon, TextInput } from '../../../kit/index.ts'
import {
  ownUnsaved,
  quillVane,
  type Read,
  requireSignedInAccount,
  StatusMessage,
  useAction,
  useLeaving,
  useTranslation,
} from '../../../shell/index.ts'
import { mergeEras } from './merge-eras.ts'

interface EventEraManagerProps {
  projectId: string
  eras: Read<StoryEra[]>
  onOpenChange: (isOpen: boolean) => void
}

interface EraDraft {
  /**
   * Identifies the row while the form is open: the era's own id for an existing era, a random UUID
   * for a new one. It cannot be the name, which changes with each keystroke.
   */
  key: string
  /** Absent for a new era. */
  id?: string
  name: string
}

interface EraEditing {
  /** As they were when the author began: a save takes the place of all of them, also after a crash. */
  opened: readonly StoryEra[]
  drafts: EraDraft[]
}

/** The eras that divide the novel's timeline. The editor opens only on what has been read: a save takes the place of all of it. */
export function EventEraManager({
  projectId,
  eras: { value: eras, error, refresh },
  onOpenChange,
}: EventEraManagerProps) {
  const { t } = useTranslation()
  // Memoized because the effect that holds the drafts depends on this object: a new one on each
  // render would release and take the hold again each time. Another project gets its own key and
  // its own object.
  const unsaved = useMemo(() => ownUnsaved(`quillVane_eras:${projectId}`), [projectId])
  // Undefined while the form is closed. An empty list of drafts is an open form without rows, so
  // the two must not be confused.
  const [editing, setEditing] = useState<EraEditing>()
  /** The author has typed here, and not only seen what was left elsewhere. */
  const [isOwn, setOwn] = useState(false)
  const { opened = [], drafts } = editing ?? {}
  // Every edit in the form comes through here, so that what is on screen and what would be
  // restored stay the same. The opened eras are passed on unchanged, since the merge at saving
  // compares against them.
  const setDrafts = (changed: EraDraft[]) => {
    const next = { opened, drafts: changed }
    setEditing(next)
    setOwn(true)
    unsaved.keep(next)
  }
  // Trims the names and leaves out the blank ones: ' Dawn ' is sent as 'Dawn', and a row with just
  // spaces is not sent at all, so emptying the name of an existing era takes it out of the wanted
  // list. The result true tells the submit handler that the form may close.
  const saving = useAction(async (wanted: EraDraft[]) => {
    const named = wanted.map(({ id, name }) => ({ id, name: name.trim() })).filter(({ name }) => name)
    // Read at the moment of saving, not taken from the props, so that the merge can take account
    // of eras that changed while the form was open.
    const current = await quillVane.listStoryEras({ projectId })
    await quillVane.setStoryEras({ projectId, eras: mergeEras(opened, named, current) })
    await refresh()
    return true
  }, 'assets.timeline.era.saveFailed')

  const isOpen = drafts !== undefined
  // The cleanup reports false when the component goes away with the form still open; otherwise the
  // parent would go on believing it open. A new onOpenChange function also reruns the effect,
  // which tells false and then the present state.
  useEffect(() => {
    onOpenChange(isOpen)
    return () => onOpenChange(false)
  }, [isOpen, onOpenChange])

  // Runs after a successful save and is also what useLeaving gets for giving up the drafts.
  // Dropping the unsaved text matters in both cases: left in place, it would come back at the next
  // opening instead of the eras that were read.
  const close = () => {
    setEditing(undefined)
    setOwn(false)
    unsaved.drop()
    saving.clearError()
  }
  // Compares ids and names in order, without the keys. Swapping two eras therefore counts as a
  // change, as does a new row that is still empty, while typing a letter and deleting it again
  // does not. Restored drafts are measured against the eras that were stored with them.
  const hasWritten =
    drafts !== undefined &&
    JSON.stringify(drafts.map(({ id, name }) => [id, name])) !==
      JSON.stringify(opened.map(({ id, name }) => [id, name]))
  const isWriting = hasWritten && isOwn
  // Whatever hold returns becomes the cleanup of the effect, so the hold ends when the names are
  // back as they were, the form closes or the component goes away.
  useEffect(() => (isWriting ? unsaved.hold() : undefined), [isWriting, unsaved])
  // Takes hasWritten and not isWriting: restored names would be lost by closing too, even if
  // nobody has typed here yet.
  const { leave, question } = useLeaving(hasWritten, close)
  // Closing goes through leave, since there may be names to lose. For opening, the store is read
  // at the moment of the click, and kept drafts win over the eras that were read. They bring their
  // own opened eras with them, which keeps the later merge tied to what the author began from.
  const toggle = () => {
    if (drafts) leave()
    else if (eras && requireSignedInAccount()) {
      setEditing(
        (unsaved.read()?.value as EraEditing | undefined) ?? {
          opened: eras,
          drafts: eras.map(({ id, name }) => ({ key: id, id, name })),
        },
      )
    }
  }
  // Both places must exist. The buttons see to that: the first row cannot move up, nor the last
  // one down. The list is copied first because the drafts are React state and must not be changed
  // in place.
  const swap = (index: number, other: number) => {
    const next = [...drafts!]
    ;[next[index], next[other]] = [next[other]!, next[index]!]
    setDrafts(next)
  }
  // While a save runs, neither the rows nor the heading button react, so the drafts cannot drift
  // from those being sent, and closing at the end discards nothing typed later.
  const isDisabled = saving.isPending
  return (
    <section>
      <Heading level={3} accessibilityLevel={2}>
        <button
          type="button"
          aria-expanded={isOpen}
          disabled={isDisabled || !eras}
          onClick={toggle}
          className="flex items-center gap-1.5"
        >
          <Icon icon={drafts ? ChevronDown : ChevronRight} />
          {t('assets.timeline.era.title')}
        </button>
      </Heading>
      {!eras && error !== undefined && (
        <StatusMessage
          tone="error"
          className="mt-2"
          action={
            <Button variant="ghost" size="sm" label={t('common.retry')} onClick={() => void refresh()} />
          }
        >
          {t('assets.story.erasFailed')}
        </StatusMessage>
      )}
      {eras && !drafts && (
        <p className="mt-1 ps-5.5 wrap-anywhere text-(--color-text-secondary)">
          {eras.map(({ name }) => name).join(' · ') || t('assets.timeline.era.empty')}
        </p>
      )}
      {drafts && (
        <form
          className="mt-3"
          onSubmit={(event) => {
            // Keeps the browser from submitting the form itself, which would load the page anew.
            // The form closes on a true result alone, so after a failed save the drafts stay
            // beside the error.
            event.preventDefault()
            void saving.run(drafts).then((isSaved) => isSaved && close())
          }}
        >
          {drafts.length === 0 && (
            <p className="mb-2 text-(--color-text-secondary)">{t('assets.timeline.era.hint')}</p>
          )}
          <ol>
            {drafts.map((draft, index) => (
              <li key={draft.key} className="mb-2 flex items-center">
                <span className="w-5 shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
                  {index + 1}
                </span>
                <TextInput
                  label={t('assets.timeline.era.namePlaceholder')}
                  isLabelHidden
                  placeholder={t('assets.timeline.era.namePlaceholder')}
                  value={draft.name}
                  maxLength={500}
                  hasAutoFocus={draft.id === undefined && draft.name === ''}
                  isDisabled={isDisabled}
                  onChange={(name) =>
                    setDrafts(drafts.map((other) => (other === draft ? { ...draft, name } : other)))
                  }
                  className="me-1 min-w-0 flex-1"
                />
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon={ArrowUp}
                  label={t('assets.timeline.era.moveUp')}
                  isDisabled={isDisabled || index === 0}
                  onClick={() => swap(index, index - 1)}
                />
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon={ArrowDown}
                  label={t('assets.timeline.era.moveDown')}
                  isDisabled={isDisabled || index === drafts.length - 1}
                  onClick={() => swap(index, index + 1)}
                />
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon="close"
                  label={t('assets.timeline.era.remove')}
                  isDisabled={isDisabled}
                  onClick={() => setDrafts(drafts.filter((other) => other !== draft))}
                />
              </li>
            ))}
          </ol>
          <div className="mt-3 flex items-center justify-between">
            <Button
              variant="ghost"
              size="sm"
              icon={Plus}
              label={t('assets.timeline.era.add')}
              isDisabled={isDisabled}
              onClick={() => setDrafts([...drafts, { key: crypto.randomUUID(), name: '' }])}
              className="-ms-2.5"
            />
            <Button
              variant="primary"
              size="sm"
              type="submit"
              label={t('assets.timeline.era.save')}
              isLoading={isDisabled}
            />
          </div>
          {saving.error && (
            <StatusMessage tone="error" className="mt-2">
              {saving.error}
            </StatusMessage>
          )}
        </form>
      )}
      {question}
    </section>
  )
}
