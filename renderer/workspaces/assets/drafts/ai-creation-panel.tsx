/*
 * Lets the author describe assets, shows the drafts made from the description as cards, and offers
 * the actions on them in a separate footer. All state lives in the AssetDrafts object from
 * useAssetDrafts, which panel and footer both receive; the cards only report changes back to it.
 * The footer stands outside the form and reaches it by its id, so that a request from either place
 * runs through the same submit handler. Creation is started by the caller's onCreate, which is
 * expected to have the panel's second form at hand through ref.
 */
import { Sparkles } from 'lucide-react'
import { type ReactNode, type Ref, useRef } from 'react'
import { ASSET_IMPORTANCES, type AssetImportance, type AssetSummary } from '../../../../shared/story/index.ts'
import { Badge, Button, CheckboxInput, TextInput } from '../../../kit/index.ts'
import {
  cn,
  RequiredChoice,
  RequiredFields,
  RequiredInput,
  RequiredTextarea,
  Selector,
  StatusMessage,
  Textarea,
  useTranslation,
} from '../../../shell/index.ts'
import {
  assetImportanceKeys,
  assetTypeIcons,
  assetTypeLabelKeys,
  assetTypeTint,
} from '../../../story/index.ts'
import { TagInput } from '../form/fields/tag-input.tsx'
import type { AssetDrafts, ShownDraft } from './use-asset-drafts.ts'

interface AiCreationPanelProps {
  drafts: AssetDrafts
  tagSuggestions: readonly string[]
  /** The assets among which the new ones will stand. */
  neighbours: readonly AssetSummary[]
  /** Asked before the drafts are created. */
  ref: Ref<HTMLFormElement>
  /** To which novel the drafts will belong. */
  children: ReactNode
}

/**
 * The const assertion keeps each entry a literal message key instead of a plain string.
 */
const SUGGESTIONS = [
  'assets.aiCreate.suggestion1',
  'assets.aiCreate.suggestion2',
  'assets.aiCreate.suggestion3',
] as const

/** By which the footer asks for other drafts. */
const WISH_FORM = 'asset-wish'

/** The author describes, the model drafts, and the author chooses what becomes an asset. */
export function AiCreationPanel({ drafts, tagSuggestions, neighbours, ref, children }: AiCreationPanelProps) {
  const { t } = useTranslation()
  // Needed to put the cursor back into the description after a suggestion has been pressed.
  const field = useRef<HTMLTextAreaElement>(null)
  const { prompt, setPrompt, isGenerating, isCreating, error } = drafts
  // Drafts shrink the description to 3 rows and take away the suggestions and the first button;
  // from then on the footer asks for new ones.
  const hasDrafts = drafts.drafts.length > 0
  // Keyed by the normalised name, so that each card finds its match with one lookup. Where several
  // neighbours share a name, the last one wins.
  const namesakes = new Map(neighbours.map((asset) => [nameKey(asset), asset]))
  return (
    <div className="flex flex-col gap-4">
      <form
        id={WISH_FORM}
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // Needs no check here: generate does nothing for a blank description or while a run is
          // pending.
          drafts.generate()
        }}
      >
        <RequiredTextarea
          ref={field}
          label={t('assets.aiCreate.promptLabel')}
          placeholder={t('assets.aiCreate.promptPlaceholder')}
          width="100%"
          rows={hasDrafts ? 3 : 6}
          value={prompt}
          isDisabled={isGenerating}
          onChange={setPrompt}
        />
        {!hasDrafts && (
          <>
            <ul className="flex flex-wrap gap-2">
              {SUGGESTIONS.map((key) => (
                <li key={key}>
                  <Button
                    size="sm"
                    label={t(key)}
                    isDisabled={isGenerating}
                    onClick={() => {
                      // Replaces whatever stood in the field, and generates nothing yet: the
                      // author can still change the text.
                      setPrompt(t(key))
                      field.current?.focus()
                    }}
                  />
                </li>
              ))}
            </ul>
            <Button
              variant="primary"
              type="submit"
              icon={Sparkles}
              label={t(isGenerating ? 'assets.aiCreate.generating' : 'assets.aiCreate.generate')}
              isLoading={isGenerating}
              className="w-full"
            />
          </>
        )}
      </form>
      {error && <StatusMessage tone="error">{error}</StatusMessage>}
      {hasDrafts && (
        <RequiredFields ref={ref} className="flex flex-col gap-4">
          <RequiredChoice isMissing={!drafts.drafts.some(({ isSelected }) => isSelected)}>
            <ul className="grid items-start gap-3 @min-[640px]:grid-cols-2">
              {drafts.drafts.map((draft) => (
                <DraftCard
                  key={draft.key}
                  draft={draft}
                  namesake={namesakes.get(nameKey(draft))}
                  tagSuggestions={tagSuggestions}
                  isDisabled={isCreating || isGenerating}
                  onChange={(changed) => drafts.change(draft.key, changed)}
                />
              ))}
            </ul>
          </RequiredChoice>
          {children}
        </RequiredFields>
      )}
    </div>
  )
}

/**
 * "  Lamp " and "lamp" both become "lamp" and so count as the same name. The map of neighbours and
 * the lookup for a draft have to go through this one function, or matches would be missed.
 */
const nameKey = ({ name }: { name: string }): string => name.trim().toLowerCase()

interface AiCreationFooterProps {
  /**
   * Has to come from the same useAssetDrafts call as the panel's, so that count, progress and
   * cards speak of one list.
   */
  drafts: AssetDrafts
  onCreate: () => void
}

/** What can be done with the drafts. */
export function AiCreationFooter({ drafts, onCreate }: AiCreationFooterProps) {
  const { t } = useTranslation()
  // Clearing and regenerating are barred during creation because create writes its own shrinking
  // copy of the list back after each asset: a list changed in the meantime would be overwritten.
  const { isGenerating, isCreating } = drafts
  // With 3 drafts of which one is unticked this is 2, the number of assets that create will make;
  // the unticked one is skipped and stays in the list.
  const count = drafts.drafts.filter(({ isSelected }) => isSelected).length
  return (
    <>
      <span className="me-auto text-(--color-text-secondary) tabular-nums">
        {t('assets.aiCreate.selectedCount', { count })}
      </span>
      <Button
        variant="ghost"
        label={t('assets.aiCreate.clearResults')}
        isDisabled={isCreating || isGenerating}
        onClick={drafts.clear}
      />
      <Button
        variant="ghost"
        type="submit"
        form={WISH_FORM}
        label={t('assets.aiCreate.regenerate')}
        isDisabled={isCreating}
        isLoading={isGenerating}
      />
      <Button
        variant="primary"
        label={`${t('assets.aiCreate.createAll')} ( ${count} )`}
        isDisabled={isGenerating}
        isLoading={isCreating}
        onClick={onCreate}
      />
    </>
  )
}

interface DraftCardProps {
  draft: ShownDraft
  /** An asset that is called the same. */
  namesake: AssetSummary | undefined
  tagSuggestions: readonly string[]
  /**
   * True while drafts are being created or generated, as an edit made then could be lost when the
   * list is replaced.
   */
  isDisabled: boolean
  /**
   * Takes only the fields that changed; they are merged over the draft with the same key and the
   * rest stays as it was.
   */
  onChange: (changed: Partial<ShownDraft>) => void
}

/**
 * Keeps no state itself: even whether the card is expanded is stored in the draft. The badge for
 * importance appears from 2 upwards, so a draft of importance 1 shows only its type.
 */
function DraftCard({ draft, namesake, tagSuggestions, isDisabled, onChange }: DraftCardProps) {
  const { t } = useTranslation()
  const { type, name, coreSetting, tags, importance, isSelected } = draft
  // Only a ticked draft will be created, so only there is the name required. The text lives in the
  // draft and not in the field, and thus survives the change from one component to the other.
  const Name = isSelected ? RequiredInput : TextInput
  // Without a name it can't be created: the field for one stays in view.
  const isExpanded = draft.isExpanded || name.trim() === ''
  return (
    <li
      className={cn(
        'flex flex-col gap-2 rounded-(--radius-container) border border-(--color-border) p-4',
        !isSelected && 'bg-(--color-background-muted)',
      )}
    >
      <div className="flex items-center gap-2">
        <CheckboxInput
          label={name}
          isLabelHidden
          value={isSelected}
          isDisabled={isDisabled}
          onChange={(selected) => onChange({ isSelected: selected })}
        />
        <Badge
          variant={assetTypeTint[type]}
          icon={assetTypeIcons[type]}
          label={t(assetTypeLabelKeys[type])}
        />
        {importance > 1 && <Badge label={t(assetImportanceKeys[importance])} />}
      </div>
      <h3 className="manuscript font-semibold wrap-anywhere">{name}</h3>
      {namesake && (
        <StatusMessage tone="warning">
          {t('assets.aiCreate.exists', { kind: t(assetTypeLabelKeys[namesake.type]) })}
        </StatusMessage>
      )}
      {isExpanded ? (
        <div className="flex flex-col gap-4 py-1">
          <Name
            label={t('assets.workbench.nameLabel')}
            width="100%"
            value={name}
            maxLength={200}
            isDisabled={isDisabled}
            onChange={(text) => onChange({ name: text })}
          />
          <Textarea
            label={t('assets.detail.coreSetting')}
            width="100%"
            rows={3}
            value={coreSetting}
            isDisabled={isDisabled}
            onChange={(text) => onChange({ coreSetting: text })}
          />
          <TagInput
            label={t('assets.workbench.tagsLabel')}
            placeholder={t('assets.workbench.tagsPlaceholder')}
            value={tags}
            suggestions={tagSuggestions}
            isDisabled={isDisabled}
            onValueChange={(changed) => onChange({ tags: changed })}
          />
          <Selector
            label={t('assets.table.importance')}
            width="100%"
            value={String(importance)}
            isDisabled={isDisabled}
            options={ASSET_IMPORTANCES.map((value) => ({
              value: String(value),
              label: t(assetImportanceKeys[value]),
            }))}
            onChange={(value) => onChange({ importance: Number(value) as AssetImportance })}
          />
        </div>
      ) : (
        <p className="line-clamp-2 text-(--color-text-secondary)">{coreSetting}</p>
      )}
      <Button
        variant="ghost"
        size="sm"
        aria-expanded={isExpanded}
        label={t(isExpanded ? 'assets.aiCreate.collapseDetails' : 'assets.aiCreate.editDetails')}
        onClick={() => onChange({ isExpanded: !isExpanded })}
        className="-ms-2.5 self-start"
      />
    </li>
  )
}
