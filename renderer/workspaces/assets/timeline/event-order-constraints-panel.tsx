/*
 * Lists the rules that one event comes before another and lets the author remove them or add new
 * ones. The constraints are read here, while the events come from the parent and supply the names
 * for the ids. The form for a new rule takes the place of the Add button and keeps its unfinished
 * fields per project. Both adding and removing end by refreshing the list.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import { Button, Heading, TextInput } from '../../../kit/index.ts'
import {
  ErrorState,
  quillVane,
  RequiredChoice,
  requireSignedInAccount,
  Selector,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'

interface EventOrderConstraintsPanelProps {
  projectId: string
  /** All events of the novel. */
  eventAssets: readonly AssetSummary[]
}

/**
 * Stands outside the component, so that the form gets the same starting object on every render.
 */
const NOTHING_CHOSEN = { before: '', after: '', note: '' }

/** Which events must come before which, whatever the timeline says. */
export function EventOrderConstraintsPanel({ projectId, eventAssets }: EventOrderConstraintsPanelProps) {
  const { t } = useTranslation()
  // News of assets counts as well as news of relationships, since deleting an event can take its
  // constraints with it.
  const {
    value: constraints,
    error,
    refresh,
  } = useRead(`order constraints:${projectId}`, () => quillVane.listOrderConstraints({ projectId }), {
    shows: ['relationships', 'assets'],
    projectId,
  })
  // The events and the constraints arrive separately, so a constraint may name an event that is
  // not, or no longer, in this map. Such an end is shown as '…' until both agree again.
  const names = new Map(eventAssets.map(({ id, name }) => [id, name]))
  const [isAdding, setAdding] = useState(false)
  // One action serves all rows: while one removal runs, the remove buttons of the others are
  // disabled too. The refresh belongs to the action, so they stay disabled until the list has been
  // read again.
  const removing = useAction(async (id: string) => {
    await quillVane.deleteOrderConstraint({ id })
    await refresh()
  }, 'assets.timeline.order.removeFailed')

  return (
    <section>
      <Heading level={3} accessibilityLevel={2}>
        {t('assets.timeline.order.title')}
      </Heading>
      {error !== undefined && (
        <ErrorState className="mt-2" retry={refresh}>
          {t('assets.timeline.order.loadFailed')}
        </ErrorState>
      )}
      {constraints?.length === 0 && !isAdding && (
        <p className="mt-1 text-(--color-text-secondary)">{t('assets.timeline.order.empty')}</p>
      )}
      <ul className="mt-2 flex flex-col gap-3">
        {constraints?.map(({ id, beforeEventAssetId, afterEventAssetId, note }) => {
          const before = names.get(beforeEventAssetId) ?? '…'
          const after = names.get(afterEventAssetId) ?? '…'
          return (
            <li key={id} className="group flex items-start gap-2">
              <div className="min-w-0 grow wrap-anywhere">
                <p>
                  <span className="manuscript">{before}</span>{' '}
                  <span className="text-(--color-text-secondary)">{t('assets.timeline.order.before')}</span>{' '}
                  <span className="manuscript">{after}</span>
                </p>
                {note && (
                  <p className="text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
                    {note}
                  </p>
                )}
              </div>
              <Button
                variant="ghost"
                size="sm"
                isIconOnly
                icon="close"
                label={t('assets.timeline.order.remove', { before, after })}
                isDisabled={removing.isPending}
                onClick={() => {
                  // Asked at the click, before the action begins, so that without an account no
                  // request is sent and no error appears.
                  if (requireSignedInAccount()) void removing.run(id)
                }}
                className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
              />
            </li>
          )
        })}
      </ul>
      {removing.error && <StatusMessage tone="error">{removing.error}</StatusMessage>}
      {isAdding ? (
        <NewConstraint
          projectId={projectId}
          eventAssets={eventAssets}
          onAdded={refresh}
          onClose={() => setAdding(false)}
        />
      ) : (
        <Button
          variant="ghost"
          size="sm"
          icon={Plus}
          label={t('assets.timeline.order.add')}
          onClick={() => {
            if (requireSignedInAccount()) setAdding(true)
          }}
          className="mt-2 -ms-2.5"
        />
      )}
    </section>
  )
}

/**
 * The first entry of each pair is also the name of a field in the draft, which lets one piece of
 * markup read and change either end. Without 'as const' these would be plain strings, which
 * TypeScript would not accept as keys of the draft.
 */
const ENDS = [
  ['before', 'assets.timeline.order.first'],
  ['after', 'assets.timeline.order.then'],
] as const

interface NewConstraintProps extends EventOrderConstraintsPanelProps {
  onAdded: () => Promise<unknown>
  onClose: () => void
}

/**
 * Exists only while a rule is being added. Each selector leaves out the event chosen in the other:
 * with Fire as the first, the second offers everything but Fire, so no event can be set before
 * itself. A choice restored from an earlier visit is checked against the present events and counts
 * as missing if its event is gone.
 */
function NewConstraint({ projectId, eventAssets, onAdded, onClose }: NewConstraintProps) {
  const { t } = useTranslation()
  const { fields: draft, change, end } = useUnsavedForm(`quillVane_eventOrder:${projectId}`, NOTHING_CHOSEN)
  const adding = useAction(async () => {
    // A note of nothing but spaces is sent as null, so it is not stored as a blank text.
    await quillVane.createOrderConstraint({
      projectId,
      beforeEventAssetId: draft.before,
      afterEventAssetId: draft.after,
      note: draft.note.trim() || null,
    })
    // Reached only when the constraint has been created; after a failure the form and its fields
    // remain for another try. The unsaved fields are ended before the form closes, or the next
    // form would start with the rule just added. The refresh comes last, so the form does not stay
    // open while the list is read.
    end()
    onClose()
    await onAdded()
  }, 'assets.timeline.order.addFailed')
  return (
    <form
      className="mt-3 flex flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void adding.run()
      }}
    >
      {ENDS.map(([side, labelKey]) => (
        // One that was chosen may have been deleted since.
        <RequiredChoice key={side} isMissing={!eventAssets.some(({ id }) => id === draft[side])}>
          {(status) => (
            <Selector
              label={t(labelKey)}
              hasSearch
              width="100%"
              value={draft[side]}
              status={status}
              options={eventAssets
                .filter(({ id }) => id !== draft[side === 'before' ? 'after' : 'before'])
                .map(({ id, name }) => ({ value: id, label: name }))}
              isDisabled={adding.isPending}
              onChange={(id) => change({ [side]: id })}
            />
          )}
        </RequiredChoice>
      ))}
      <TextInput
        label={t('assets.timeline.order.note')}
        isOptional
        value={draft.note}
        isDisabled={adding.isPending}
        onChange={(note) => change({ note })}
      />
      {adding.error && <StatusMessage tone="error">{adding.error}</StatusMessage>}
      <div className="flex justify-end gap-2">
        <Button
          variant="ghost"
          size="sm"
          label={t('common.cancel')}
          isDisabled={adding.isPending}
          onClick={() => {
            // Cancelling gives up the fields for good. Closing alone would leave them stored, and
            // they would be back at the next Add.
            end()
            onClose()
          }}
        />
        <Button
          variant="primary"
          size="sm"
          type="submit"
          label={t('assets.timeline.order.add')}
          isLoading={adding.isPending}
        />
      </div>
    </form>
  )
}
