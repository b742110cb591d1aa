/*
 * Shows one document of a skill in controlled fields and hands each change to its owner, keeping
 * no text itself. Faults and what others have stored come in by part: a stored description is told
 * as a warning at its field, while a stored body is laid beside the author's own. The main text
 * and the references share this layout, but differ in labels, hints and whether they can be
 * removed.
 */
import { Trash2 } from 'lucide-react'
import { Button, FieldLabel, TextInput } from '../../../kit/index.ts'
import { cn, ProseParagraph, Textarea, useProseRows, useTranslation } from '../../../shell/index.ts'
import { markOfName, type TextFaults } from '../texts/check-texts.ts'
import { MAIN, type SkillDocument, type SkillTextPart } from '../texts/skill-fields.ts'

interface WrittenDocumentProps {
  document: SkillDocument
  /** Takes the caret at once. */
  focusedPart?: SkillTextPart
  /**
   * Message keys by part, translated here. A part without one has no error to show.
   */
  faults: TextFaults
  /** What others have saved there since the author began. */
  unseen: Partial<Record<SkillTextPart, string>>
  /**
   * Receives the whole new text of the part, which replaces the former one in the draft.
   */
  onChange: (part: SkillTextPart, text: string) => void
  /**
   * Called from a button that the main text doesn't have, so that one can't be removed here.
   */
  onRemove: () => void
}

/** One text of a skill to be written, with its name and when the assistant is to read it. */
export function WrittenDocument({
  document,
  focusedPart,
  faults,
  unseen,
  onChange,
  onRemove,
}: WrittenDocumentProps) {
  const { t } = useTranslation()
  const isMain = document.id === MAIN
  // Gives undefined for a part without fault, which lets `??` go on to the weaker notes: the mark
  // of a reference's name, or the news about the description.
  const statusOf = (part: SkillTextPart) => {
    const fault = faults[part]
    return fault && { type: 'error' as const, message: t(fault) }
  }
  // Compared with undefined below, because an empty text is news as well: others may have cleared
  // the description.
  const news = unseen.description
  // Made once for both layouts. When a stored text appears, the field moves into the grid and
  // React mounts it anew; nothing typed is lost, since its value comes from `document`.
  const body = (
    <Textarea
      label={t(isMain ? 'settings.skills.documents.mainTitle' : 'settings.skills.references.bodyLabel')}
      width="100%"
      className="flex min-h-0 grow flex-col [&_.velmor-text-area]:min-h-60 [&_.velmor-text-area]:grow [&_textarea]:h-full [&_textarea]:resize-none"
      hasAutoFocus={focusedPart === 'bodyMarkdown'}
      placeholder={isMain ? undefined : t('settings.skills.references.bodyPlaceholder')}
      value={document.bodyMarkdown}
      status={statusOf('bodyMarkdown')}
      onChange={(text) => onChange('bodyMarkdown', text)}
    />
  )
  return (
    <div className="flex min-h-0 min-w-0 flex-col gap-4 overflow-y-auto p-0.5 pb-6">
      <div
        className={cn(
          'grid items-start gap-3 @max-[720px]:grid-cols-1',
          isMain ? 'grid-cols-[180px_minmax(0,1fr)]' : 'grid-cols-[180px_minmax(0,1fr)_auto]',
        )}
      >
        <TextInput
          label={t(isMain ? 'settings.skills.editor.displayName' : 'settings.skills.references.nameLabel')}
          width="100%"
          className={cn(!isMain && '[&_input]:font-(family-name:--font-family-code)')}
          hasAutoFocus={focusedPart === 'name'}
          value={document.name}
          placeholder={isMain ? undefined : t('settings.skills.references.namePlaceholder')}
          status={statusOf('name') ?? (isMain ? undefined : markOfName(document.name))}
          onChange={(text) => onChange('name', text)}
        />
        <TextInput
          label={t(
            isMain ? 'settings.skills.editor.description' : 'settings.skills.references.descriptionLabel',
          )}
          width="100%"
          placeholder={isMain ? undefined : t('settings.skills.references.descriptionPlaceholder')}
          value={document.description}
          status={
            statusOf('description') ??
            (news === undefined
              ? undefined
              : { type: 'warning', message: t('common.unseenText', { text: news }) })
          }
          onChange={(text) => onChange('description', text)}
        />
        {!isMain && (
          <Button
            variant="ghost"
            isIconOnly
            icon={Trash2}
            label={t('settings.skills.references.remove')}
            className="mt-6 @max-[720px]:mt-0"
            onClick={onRemove}
          />
        )}
      </div>
      {unseen.bodyMarkdown === undefined ? (
        body
      ) : (
        <div className="grid min-h-0 grow grid-cols-2 gap-4 @max-[720px]:shrink-0 @max-[720px]:grid-cols-1">
          {body}
          <StoredText mine={document.bodyMarkdown} stored={unseen.bodyMarkdown} />
        </div>
      )}
    </div>
  )
}

/** What stands there by now, with everything underlined that the author's text lacks. */
function StoredText({ mine, stored }: { mine: string; stored: string }) {
  const { t } = useTranslation()
  // The rows hold both sides of the comparison. Segments marked as removed stand in the author's
  // text alone and are filtered out below, so that the stored text is left: with “a red sea” here
  // and “a blue sea” stored, “red” goes and “blue” stays. Until there are rows, the box is empty.
  const rows = useProseRows(mine, stored)
  // The box scrolls by itself, and `tabIndex` lets the keyboard reach it to do so. As a group with
  // a label it also has a name when it is reached.
  return (
    <div className="flex min-h-0 min-w-0 flex-col gap-1.5">
      <FieldLabel label={t('settings.skills.storedText')} />
      <div
        role="group"
        aria-label={t('settings.skills.storedText')}
        tabIndex={0}
        className="min-h-60 grow overflow-y-auto rounded-(--radius-element) bg-(--color-background-muted) px-2 py-1 select-text"
      >
        {rows?.map((row) => (
          <ProseParagraph
            key={row.id}
            row={{ ...row, segments: row.segments.filter(({ removed }) => !removed) }}
            isFirstWrite={mine.trim() === ''}
            className="font-(family-name:--font-family-body)"
          />
        ))}
      </div>
    </div>
  )
}
