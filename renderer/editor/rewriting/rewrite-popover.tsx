/*
 * Collects an instruction and an operation for the selected words and hands both to the parent. A
 * preset only fills the field, so its request can be changed before it is sent by Enter or the
 * button. The settings for versions take another path: they are kept as soon as they change and
 * are not among the arguments of onStart. The instruction lives in an unsaved form for the
 * project, which ends when the popover goes.
 */
import { ArrowUp, BookPlus, ChevronDown, ChevronUp } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { MAX_VERSIONS, REWRITE_OPERATIONS, type RewriteOperation } from '../../../shared/rewriting/index.ts'
import {
  Button,
  CheckboxInput,
  isImeKeyEvent,
  SegmentedControl,
  SegmentedControlItem,
  TextInput,
} from '../../kit/index.ts'
import { readSurfaceModels } from '../../models/index.ts'
import { useRead, useTranslation, useUnsavedForm } from '../../shell/index.ts'
import { keepRewriteSettings, readRewriteSettings, type RewriteSettings } from './settings.ts'

interface RewritePopoverProps {
  projectId: string
  onStart: (operation: RewriteOperation, instruction: string) => void
  onKeepAsAsset: () => void
}

/**
 * The custom operation gets no button, being what applies until a preset is pressed.
 */
const PRESETS = REWRITE_OPERATIONS.filter((operation) => operation !== 'custom')

/** Asks how the selected words are to be written anew. */
export function RewritePopover({ projectId, onStart, onKeepAsAsset }: RewritePopoverProps) {
  const { t } = useTranslation()
  const wish = useUnsavedForm(`quillVane_rewriteWish:${projectId}`, { instruction: '' })
  const { instruction } = wish.fields
  // Whoever turns to other words has given it up.
  const giveUp = useEffectEvent(wish.end)
  // The parent keys the popover by the passage, so other words unmount it and run this cleanup.
  // Starting a rewrite does so too, as the sheet takes its place. The effect event calls the
  // form's latest end function despite the empty dependencies.
  useEffect(() => () => giveUp(), [])
  // Editing a preset's request changes the instruction alone; the operation that is sent remains
  // the preset.
  const [operation, setOperation] = useState<RewriteOperation>('custom')
  const [isExpanded, setExpanded] = useState(false)
  // Blanks alone don't count as an instruction. Both the button and Enter hold to this.
  const canStart = instruction.trim() !== ''
  const start = () => onStart(operation, instruction.trim())
  const field = useRef<HTMLInputElement>(null)
  const fillIn = (preset: RewriteOperation, request: string) => {
    // The request must be in the field before the caret is set behind it. Without the flush, a
    // field still empty would cut a caret at 20 back to 0.
    flushSync(() => {
      setOperation(preset)
      wish.change({ instruction: request })
    })
    // Enter sends it, and more can be added. In the prose either would take the place of the passage.
    field.current?.focus()
    field.current?.setSelectionRange(request.length, request.length)
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    // During composition Enter confirms the input method's letters and must not send them.
    if (event.key !== 'Enter' || isImeKeyEvent(event)) return
    event.preventDefault()
    // Enter is consumed even when there is nothing to send, so handlers further up don't act on
    // it.
    event.stopPropagation()
    if (canStart) start()
  }
  return (
    <>
      <div className="flex items-center gap-2">
        <TextInput
          ref={field}
          label={t('editor.rewrite.instruction')}
          isLabelHidden
          placeholder={t('editor.rewrite.instruction')}
          value={instruction}
          onChange={(changed) => wish.change({ instruction: changed })}
          onKeyDown={handleKeyDown}
          className="min-w-0 grow"
        />
        <Button
          variant="primary"
          icon={ArrowUp}
          isIconOnly
          label={t('editor.rewrite.send')}
          isDisabled={!canStart}
          onClick={start}
        />
      </div>
      <div className="flex flex-wrap items-center gap-0.5">
        {PRESETS.map((preset) => (
          <Button
            key={preset}
            size="sm"
            variant={preset === operation ? 'secondary' : 'ghost'}
            label={t(`editor.rewrite.${preset}`)}
            aria-pressed={preset === operation}
            onClick={() => fillIn(preset, t(`editor.rewrite.${preset}.request`))}
          />
        ))}
        <Button
          variant="ghost"
          size="sm"
          icon={isExpanded ? ChevronUp : ChevronDown}
          isIconOnly
          label={t('editor.rewrite.moreOptions')}
          aria-expanded={isExpanded}
          className="ms-auto"
          onClick={() => setExpanded(!isExpanded)}
        />
      </div>
      {isExpanded && (
        <>
          <VersionSettings projectId={projectId} />
          <div className="-mx-3 border-t border-(--color-border) px-3 pt-2">
            <Button
              variant="ghost"
              size="sm"
              icon={BookPlus}
              label={t('editor.rewrite.addToReference')}
              onClick={onKeepAsAsset}
            />
          </div>
        </>
      )}
    </>
  )
}

/**
 * Runs from 1 to the maximum: a maximum of 3 would give 1, 2 and 3.
 */
const COUNTS = Array.from({ length: MAX_VERSIONS }, (_, index) => index + 1)

function VersionSettings({ projectId }: { projectId: string }) {
  const { t } = useTranslation()
  // Read once per mount. The settings are mounted only while the options are expanded, so opening
  // them again reads what was kept last.
  const [settings, setSettings] = useState(readRewriteSettings)
  const change = (changed: Partial<RewriteSettings>) => {
    // A change names only its own field, and the merge carries the others along. The whole set is
    // then shown and kept at once, without a button to confirm it.
    const next = { ...settings, ...changed }
    setSettings(next)
    keepRewriteSettings(next)
  }
  // Until the models are read the value is undefined, and both checkboxes stay away.
  const { value: models } = useRead(
    `rewriting models:${projectId}`,
    () => readSurfaceModels(projectId, 'rewrite'),
    { shows: ['style'], projectId },
  )
  // Hiding a checkbox doesn't clear its setting: going from 3 versions to 1 hides multiModel, and
  // going back shows it as it was. It also needs a slate of at least two models.
  const { count, useDefaultModel, multiModel } = settings
  return (
    <div className="-mx-3 grid gap-2 border-t border-(--color-border) px-5.5 pt-3">
      <div className="flex items-center justify-between gap-2">
        <span>{t('editor.gacha.countLabel')}</span>
        <SegmentedControl
          size="sm"
          label={t('editor.gacha.countLabel')}
          value={String(count)}
          onChange={(value) => change({ count: Number(value) })}
        >
          {COUNTS.map((each) => (
            <SegmentedControlItem key={each} value={String(each)} label={String(each)} />
          ))}
        </SegmentedControl>
      </div>
      {count > 1 && (
        <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {t('editor.gacha.costHint', { count })}
        </p>
      )}
      {models?.preferred && (
        <CheckboxInput
          label={t('editor.gacha.useDefaultModel')}
          description={t('editor.gacha.useDefaultModelHint', { model: models.preferred.modelId })}
          value={useDefaultModel}
          onChange={(value) => change({ useDefaultModel: value })}
        />
      )}
      {count > 1 && models && models.slate.length > 1 && (
        <CheckboxInput
          label={t('editor.gacha.multiModel')}
          description={t('editor.gacha.multiModelHint')}
          value={multiModel}
          onChange={(value) => change({ multiModel: value })}
        />
      )}
    </div>
  )
}
