/*
 * Lets an author write in a skill's main text and its references, keeping the changes as a draft
 * until they are saved or given up. The draft is a flat record of fields, keyed by document id and
 * part, and each render turns it into documents, one of which is open. Typing and removing write
 * to that record, while adding merely opens a new id, and the list and the writing pane both
 * follow from the result. Leaving drops the draft before the caller hears of it; saving ends in
 * one of two callbacks, depending on whether the skill still exists.
 */
import { useState } from 'react'
import { MAX_SKILL_REFERENCES } from '../../../../shared/skills/index.ts'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import { Button } from '../../../kit/index.ts'
import { RestoredNotice, StatusMessage, useLeaving, useTranslation } from '../../../shell/index.ts'
import { checkSkillFields } from '../texts/check-texts.ts'
import {
  emptyDocument,
  isEmptyDocument,
  MAIN,
  nextDocumentId,
  projectSkillDocuments,
  resolveSkillDocumentAfterDelete,
  type SkillTextPart,
} from '../texts/skill-fields.ts'
import { DocumentList } from './document-list.tsx'
import { SkillDetailHeader } from './skill-detail-header.tsx'
import { useSkillDraft } from './use-skill-draft.ts'
import { WrittenDocument } from './written-document.tsx'

interface SkillEditorProps {
  /** As it stood when its author began to write. */
  opened: SkillDetail
  onEnd: () => void
  onSaved: (saved: SkillDetail) => void
  onSavedAsNew: (made: SkillDetail) => void
}

export function SkillEditor({ opened, onEnd, onSaved, onSavedAsNew }: SkillEditorProps) {
  const { t } = useTranslation()
  // The draft takes up `opened` once, when the editor is mounted. A later prop would change the
  // header but not the texts, so another skill needs an editor of its own.
  const { form, hasChanges, end, faults, saving, isGone } = useSkillDraft({ opened, onSaved, onSavedAsNew })
  const { fields, unseen } = form
  // A field is named by its document and part, and is cut at the last dot so that an id may hold
  // dots itself: `a.b.name` gives `a.b`. Two unseen parts of one document give one id.
  const unseenIds = new Set(Object.keys(unseen).map((field) => field.slice(0, field.lastIndexOf('.'))))
  const marked = new Set([...unseenIds, ...Object.keys(faults)])

  const [openId, setOpenId] = useState(MAIN)
  /** What the author has just asked for takes the keyboard; words that were brought back do not. */
  const [focus, setFocus] = useState<{ id: string; on: 'row' | SkillTextPart } | undefined>(
    form.keptAt === undefined ? { id: MAIN, on: 'bodyMarkdown' } : undefined,
  )
  // Without forgetting the focus, a document added earlier would take the caret again when
  // reopened, since its pane is mounted anew.
  const openDocument = (id: string) => {
    setFocus(undefined)
    setOpenId(id)
  }
  // What others have written must be seen before it is decided on.
  const [shownUnseen, setShownUnseen] = useState('')
  const unseenKey = [...unseenIds].join()
  // The set is new on each render, so its joined ids are compared instead. Setting state here
  // makes React render again before the children do, and the key stored first ends the repetition.
  if (unseenKey !== shownUnseen) {
    setShownUnseen(unseenKey)
    if (unseenIds.size > 0 && !unseenIds.has(openId)) setOpenId([...unseenIds][0]!)
  }
  // A new one is there as soon as its author stands in it.
  const parts = { ...fields, ...emptyDocument(openId), ...fields }
  // One that was emptied is gone, unless its author stands in it or others have written there.
  const documents = projectSkillDocuments(parts).filter(
    (document) =>
      document.id === MAIN ||
      document.id === openId ||
      unseenIds.has(document.id) ||
      !isEmptyDocument(document),
  )
  // What follows goes by `open.id` and not by `openId`, so that list, pane and removal mean the
  // same document should the first one have to step in.
  const open = documents.find(({ id }) => id === openId) ?? documents[0]!

  const { leave, question } = useLeaving(hasChanges, () => {
    end()
    onEnd()
  })
  // Writes no field: the new document exists because its id is open, and is gone again if its
  // author leaves it blank. The id is sought in `parts`, which hold an open blank one too.
  const add = () => {
    const id = nextDocumentId(parts)
    setOpenId(id)
    setFocus({ id, on: 'name' })
  }
  // Removing means emptying the texts and standing elsewhere, so that the filter above lets the
  // document go. If others have written there, it stays in the list. The neighbour is found in the
  // list that still holds the removed one.
  const remove = (id: string) => {
    const nextId = resolveSkillDocumentAfterDelete(documents, open.id, id)
    form.change(emptyDocument(id))
    setOpenId(nextId)
    setFocus({ id: nextId, on: 'row' })
  }
  // This check merely chooses where to stand: at the first faulty document, unless the open one is
  // faulty too. The run checks again and sends nothing while a fault is left.
  const save = () => {
    const [faultyId, ...others] = Object.keys(checkSkillFields(fields))
    if (faultyId && ![faultyId, ...others].includes(open.id)) openDocument(faultyId)
    void saving.run()
  }
  return (
    <>
      <SkillDetailHeader
        skill={opened}
        isEdited
        actions={
          <>
            <Button
              variant="ghost"
              label={t('common.cancel')}
              isDisabled={saving.isPending}
              onClick={leave}
            />
            <Button
              variant="primary"
              label={t(isGone ? 'settings.skills.saveAsNew' : 'common.save')}
              isLoading={saving.isPending}
              onClick={save}
            />
          </>
        }
      />
      <div className="mt-5 border-t border-(--color-border) pt-5">
        <RestoredNotice form={form} />
        {saving.error && (
          <StatusMessage tone="error" className="mb-4">
            {saving.error}
          </StatusMessage>
        )}
        {isGone && (
          <StatusMessage tone="warning" className="mb-4">
            {t('settings.skills.isGone')}
          </StatusMessage>
        )}
        {unseenIds.size > 0 && (
          <StatusMessage tone="warning" className="mb-4">
            {t('settings.skills.changedMeanwhile')}
          </StatusMessage>
        )}
      </div>
      <div
        // What is typed while it is being saved would be lost.
        inert={saving.isPending}
        className="grid min-h-0 grow grid-cols-[216px_minmax(0,1fr)] gap-6 @max-[720px]:grid-cols-[176px_minmax(0,1fr)] @max-[520px]:auto-rows-max @max-[520px]:grid-cols-1 @max-[520px]:overflow-y-auto"
      >
        <DocumentList
          documents={documents}
          openId={open.id}
          onOpen={openDocument}
          focusId={focus?.on === 'row' ? focus.id : undefined}
          marked={marked}
          onAdd={documents.length <= MAX_SKILL_REFERENCES ? add : undefined}
        />
        <WrittenDocument
          key={open.id}
          document={open}
          focusedPart={focus?.id === open.id && focus.on !== 'row' ? focus.on : undefined}
          faults={faults[open.id] ?? {}}
          unseen={{
            description: unseen[`${open.id}.description`],
            bodyMarkdown: unseen[`${open.id}.bodyMarkdown`],
          }}
          onChange={(part, text) => form.change({ [`${open.id}.${part}`]: text })}
          onRemove={() => remove(open.id)}
        />
      </div>
      {question}
    </>
  )
}
