/*
 * Loads one skill and shows its reader or its editor in the same frame. What decides is the edited
 * state: it holds the skill as it was when writing began, and clearing it leads back to the
 * reader. Saving also patches the result into the read, so that the reader shows the new texts.
 * How the writing ended is handed down, to show a note after a save or to return the keyboard to
 * the edit button after a cancel.
 */
import { Pencil, RotateCcw, Trash2 } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { SkillDetail, SkillSummary } from '../../../../shared/skills/index.ts'
import { Button } from '../../../kit/index.ts'
import { requireSignedInAccount, useTranslation } from '../../../shell/index.ts'
import { SkillMarkdown, useSkill } from '../../../skills/index.ts'
import { CopySkill } from '../market/copy-skill.tsx'
import { ListingUpdate } from '../market/listing-update.tsx'
import { ShareSkill } from '../market/share-skill.tsx'
import { fieldsOf, MAIN, projectSkillDocuments } from '../texts/skill-fields.ts'
import { DetailFrame } from './detail-frame.tsx'
import { DocumentList } from './document-list.tsx'
import { SkillDetailHeader } from './skill-detail-header.tsx'
import { SkillEditor } from './skill-editor.tsx'
import { takeFocus } from './take-focus.ts'
import { hasSkillDraft, readOpenedSkill } from './use-skill-draft.ts'

interface SkillDetailPanelProps {
  id: string
  className?: string
  /** To the list, where there is no room for both. */
  onBack: () => void
  /** Deletes the skill, or puts a shipped one back as it came. */
  onDestroy: (skill: SkillSummary) => void
  /** Its author has given up what was left of a skill that is gone. */
  onGone: () => void
  /** What is written here, or a copy of it, has become another skill. */
  onSavedAsNew: (made: SkillDetail) => void
}

/** One skill: what it is, and its texts to read or to write. */
export function SkillDetailPanel({
  id,
  className,
  onBack,
  onDestroy,
  onGone,
  onSavedAsNew,
}: SkillDetailPanelProps) {
  const { t } = useTranslation()
  const { value: skill, error, refresh, patch } = useSkill(id)
  const [edited, setEdited] = useState<SkillDetail>()
  // Limits the look for a draft to once in the life of the panel: ending the editor later doesn't
  // look again, and neither does a change of id.
  const [isResumed, setResumed] = useState(false)
  // Waits for the read to answer, with a skill or with none. Setting state while rendering is
  // allowed under a condition that ends itself, and React renders again before the screen changes,
  // so a kept draft opens without the reader flashing up first. If the skill is gone, the copy
  // kept from its opening stands in, and the author still reaches what they wrote.
  if (skill !== undefined && !isResumed) {
    setResumed(true)
    if (hasSkillDraft(id)) setEdited(skill ?? readOpenedSkill(id))
  }
  const [outcome, setOutcome] = useState<'saved' | 'cancelled'>()
  // Clearing edited leads back to the reader, which needs a skill. If the read found none, there
  // is nothing to go back to, and the parent is told.
  const stopEditing = (how: typeof outcome) => {
    setOutcome(how)
    setEdited(undefined)
    if (!skill) onGone()
  }
  // The copy being edited goes first, so a newer read doesn't rename the frame under the editor.
  // It also keeps a failed read quiet as long as there is something to show.
  const shown = edited ?? skill
  return (
    <DetailFrame
      label={shown ? shown.displayName || shown.name : t('nav.skills')}
      className={className}
      isLoading={skill === undefined && error === undefined}
      hasFailed={error !== undefined && !shown}
      onRetry={refresh}
      onBack={onBack}
    >
      {edited ? (
        <SkillEditor
          opened={edited}
          onEnd={() => stopEditing('cancelled')}
          onSaved={(saved) => {
            // Without this the reader would come back with the texts from before the save.
            patch(() => saved)
            stopEditing('saved')
          }}
          onSavedAsNew={onSavedAsNew}
        />
      ) : (
        skill && (
          <SkillReader
            skill={skill}
            edited={outcome}
            onEdit={() => {
              // The editor gets the skill as it is at this click; a later read changes the skill
              // but not this copy. Without a signed-in account the reader stays.
              if (requireSignedInAccount()) setEdited(skill)
            }}
            onDestroy={() => {
              if (requireSignedInAccount()) onDestroy(skill)
            }}
            onCopied={onSavedAsNew}
          />
        )
      )}
    </DetailFrame>
  )
}

interface SkillReaderProps {
  skill: SkillDetail
  /** How its author has just stopped writing it. */
  edited: 'saved' | 'cancelled' | undefined
  onEdit: () => void
  onDestroy: () => void
  onCopied: (made: SkillDetail) => void
}

/**
 * Reading needs no state but which document is open. What can be done depends on the source: a
 * user's skill can be shared and edited, one from the marketplace copied unless it is quarantined,
 * and a shipped one put back.
 */
function SkillReader({ skill, edited, onEdit, onDestroy, onCopied }: SkillReaderProps) {
  const { t } = useTranslation()
  const documents = projectSkillDocuments(fieldsOf(skill))
  const [openId, setOpenId] = useState(MAIN)
  // An id that no document carries falls back to the first one, so there has to be at least one.
  // The list below gets open.id and not openId, so the marked row and the text shown agree even
  // then.
  const open = documents.find(({ id }) => id === openId) ?? documents[0]!
  // A link to "places" asks for the id reference:places. The callback stays the same between
  // renders, so it gives SkillMarkdown no new prop each time.
  const openReference = useCallback((name: string) => setOpenId(`reference:${name}`), [setOpenId])
  // One button and one callback serve both cases: a shipped skill shows restoring, any other shows
  // deletion.
  const isShipped = skill.source === 'built_in'
  // The pane with the text is keyed by the document's id, so another document gets a new element
  // that starts at its top and not at the old scroll position. Its tabIndex lets the keyboard
  // reach it and scroll.
  return (
    <>
      <SkillDetailHeader
        skill={skill}
        actions={
          <>
            {edited === 'saved' && <SavedNote />}
            {skill.source === 'user' && <ShareSkill skill={skill} />}
            {skill.source === 'marketplace' && !skill.quarantined && (
              <CopySkill skill={skill} onCopied={onCopied} />
            )}
            <Button
              variant="ghost"
              isIconOnly
              icon={isShipped ? RotateCcw : Trash2}
              label={t(isShipped ? 'settings.skills.restore.action' : 'common.delete')}
              onClick={onDestroy}
            />
            {skill.source === 'user' && (
              <Button
                ref={edited === 'cancelled' ? takeFocus : undefined}
                icon={Pencil}
                label={t('common.edit')}
                onClick={onEdit}
              />
            )}
          </>
        }
      />
      {skill.source === 'marketplace' && <ListingUpdate skill={skill} />}
      <div className="mt-5 grid min-h-0 grow grid-cols-[216px_minmax(0,1fr)] gap-6 border-t border-(--color-border) pt-5 @max-[720px]:grid-cols-[176px_minmax(0,1fr)] @max-[520px]:auto-rows-max @max-[520px]:grid-cols-1 @max-[520px]:overflow-y-auto">
        <DocumentList documents={documents} openId={open.id} onOpen={setOpenId} />
        <div
          key={open.id}
          tabIndex={0}
          role="group"
          aria-label={open.id === MAIN ? t('settings.skills.documents.mainTitle') : open.name}
          className="min-w-0 overflow-y-auto pb-8 wrap-anywhere select-text *:max-w-180 @max-[520px]:overflow-visible"
        >
          <SkillMarkdown content={open.bodyMarkdown} onOpenReference={openReference} />
        </div>
      </div>
    </>
  )
}

const SHOWN_MS = 3000

/** Takes the keyboard, since who types on after a save would press a button with the next blank. */
function SavedNote() {
  const { t } = useTranslation()
  const [isShown, setShown] = useState(true)
  // Only the words go after 3000 ms. The span stays, since it may still hold the keyboard, and
  // removing it would drop the focus. The cleanup stops the timer if the note leaves earlier, as
  // when editing starts again.
  useEffect(() => {
    const timer = setTimeout(() => setShown(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <span
      ref={takeFocus}
      role="status"
      tabIndex={-1}
      className="text-(length:--text-supporting-size) text-(--color-text-secondary) outline-none"
    >
      {isShown && t('settings.skills.saved')}
    </span>
  )
}
