/*
 * Puts a button beside a chapter's tool call that opens a small form for having further versions
 * written. A check of the item's shape comes first; only then is turnForkPreflight asked, and its
 * verdict decides between the form, an explanation and no button. Starting closes the popover,
 * begins the fork and opens its panel. The key made from the address ties the verdict, the fork
 * and the panel together.
 */
import { Files } from 'lucide-react'
import { useState } from 'react'
import { type ModelChoice, toolRow } from '../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import type { ForkAddress, TurnForkAnchor } from '../../../shared/rewriting/index.ts'
import { Button, CheckboxInput, Popover, SegmentedControl, SegmentedControlItem } from '../../kit/index.ts'
import { readSurfaceModels } from '../../models/index.ts'
import { quillVane, StatusMessage, useRead, useTranslation } from '../../shell/index.ts'
import { useRunIdentity } from '../cards/decisions/index.ts'
import { useOpenArtifact } from '../dock/use-open-artifact.ts'
import { FORK_KIND, forkAnchorKey, openFork } from './turn-fork-store.ts'

/** Beside a chapter that the assistant has written, or would write: the way to other versions of it. */
export function ForkEntryRow({ item }: { item: ToolItem }) {
  const run = useRunIdentity()
  const { toolInstanceId } = item
  // The hook above has to run on every render, so this return comes after it. The preflight sits
  // in a component of its own, so that rows which fail here never ask for it.
  if (!toolInstanceId || !forkEntryShapeAllows(item)) return null
  return <ForkEntry address={{ ...run, toolInstanceId }} />
}

function forkEntryShapeAllows({ toolName, state, resultPreview }: ToolItem): boolean {
  if (!toolRow(toolName)?.forkable) return false
  // A proposal that waits for approval has no committed result yet, so it passes before the result
  // is looked at.
  if (state === 'approval_required') return true
  const { status, kind } = parsedRecord(resultPreview)
  // A completed call is not enough: its result must also say that something was committed, and
  // that it was a chapter.
  return state === 'completed' && status === 'committed' && kind === 'chapter'
}

function ForkEntry({ address }: { address: ForkAddress }) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Until the verdict is there the value is empty and no button shows, so a button does not appear
  // and then vanish on a refusal.
  const { value: verdict } = useRead(
    `versions of:${forkAnchorKey(address)}`,
    () => quillVane.turnForkPreflight(address),
    { shows: ['prose'] },
  )
  // A chapter that its author has changed can be written anew by the assistant; of an old one nobody knows how it was asked for.
  if (!verdict || (!verdict.ok && verdict.refusal !== 'baseline_drifted')) return null
  // Past the return above, a verdict that is not ok can only be 'baseline_drifted'. The button
  // stays for it, and the popover holds the reason in place of the form.
  return (
    <Popover
      isOpen={isOpen}
      onOpenChange={setOpen}
      placement="above"
      alignment="start"
      width={320}
      label={t('ai.assistant.fork.entry')}
      content={
        verdict.ok ? (
          <ForkLaunchForm address={address} anchor={verdict.anchor} onStart={() => setOpen(false)} />
        ) : (
          <StatusMessage className="p-3">{t(`ai.assistant.fork.refused.${verdict.refusal}`)}</StatusMessage>
        )
      }
    >
      <Button variant="ghost" size="sm" icon={Files} label={t('ai.assistant.fork.entry')} />
    </Popover>
  )
}

interface ForkLaunchFormProps {
  address: ForkAddress
  /**
   * Comes with the verdict. Its model wrote the version that exists and is therefore left out of
   * the models on offer.
   */
  anchor: TurnForkAnchor
  onStart: () => void
}

/**
 * Totals that include the version already there: 2 asks for one more, 3 for two more.
 */
const COUNTS = [2, 3]
const isSameModel = (one: ModelChoice, other: ModelChoice) =>
  one.providerId === other.providerId && one.modelId === other.modelId

/** How many versions there are to be, and who writes them. */
function ForkLaunchForm({ address, anchor, onStart }: ForkLaunchFormProps) {
  const { t } = useTranslation()
  const openArtifact = useOpenArtifact()
  const { projectId, chapterTitle, model: writer } = anchor
  const [count, setCount] = useState(COUNTS[0]!)
  const [chosen, setChosen] = useState<readonly ModelChoice[]>([])
  const { value: models } = useRead(
    `version models:${projectId}`,
    () => readSurfaceModels(projectId, 'version'),
    { shows: ['style'], projectId },
  )
  // Empty while the models are being read, or if the writer is the only one. The group of
  // checkboxes is then not drawn, and the versions can still be started with no model chosen.
  const others = models?.slate.filter((model) => !isSameModel(model, writer)) ?? []
  // One place belongs to the existing version, so at most count - 1 models fit. Going from 3 to 2
  // with two chosen keeps the first of them; without the cut, the form would send more models than
  // there are versions to write.
  const changeCount = (next: number) => {
    setCount(next)
    setChosen(chosen.slice(0, next - 1))
  }
  // The fork is not awaited: the panel opens at once and shows by itself that it is waiting, or
  // why it was refused.
  const start = () => {
    onStart()
    void openFork(address, { totalCandidateCount: count, models: chosen })
    // The id must be the same key under which the fork is stored, because the panel finds its fork
    // by nothing else.
    openArtifact({ kind: FORK_KIND, id: forkAnchorKey(address), title: chapterTitle, projectId })
  }
  return (
    <div className="grid gap-3 p-3">
      <div className="flex items-center justify-between gap-2">
        <span>{t('ai.assistant.fork.count')}</span>
        <SegmentedControl
          size="sm"
          label={t('ai.assistant.fork.count')}
          value={String(count)}
          onChange={(value) => changeCount(Number(value))}
        >
          {COUNTS.map((each) => (
            <SegmentedControlItem key={each} value={String(each)} label={String(each)} />
          ))}
        </SegmentedControl>
      </div>
      <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {t('ai.assistant.fork.entryHint')}
      </p>
      {others.length > 0 && (
        <div role="group" aria-label={t('ai.assistant.fork.tryOtherModels')} className="grid gap-2">
          <span>{t('ai.assistant.fork.tryOtherModels')}</span>
          {others.map((model) => {
            // With the places full, only unchosen boxes are disabled; a chosen one can still be
            // cleared to make room.
            const isChosen = chosen.includes(model)
            return (
              <CheckboxInput
                key={`${model.providerId} ${model.modelId}`}
                label={model.modelId}
                value={isChosen}
                isDisabled={!isChosen && chosen.length >= count - 1}
                onChange={(value) =>
                  setChosen(value ? [...chosen, model] : chosen.filter((one) => one !== model))
                }
              />
            )
          })}
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('editor.gacha.multiModelHint')}
          </p>
        </div>
      )}
      <Button
        variant="primary"
        size="sm"
        label={t('ai.assistant.fork.start')}
        onClick={start}
        className="justify-self-start"
      />
    </div>
  )
}
