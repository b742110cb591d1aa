/*
 * Shows the writing rules of a novel as Markdown and swaps them for an editor when the author
 * wants to write. NovelRules reads the stored text and decides between the two; RulesEditor holds
 * the typed text in a form that outlasts it, saves it, and reports through onEnd whether something
 * was written. A save passes along what the text was before, so that rules saved elsewhere in the
 * meantime are not overwritten unseen.
 */
import { useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  LoadingState,
  Markdown,
  quillVane,
  readUnsaved,
  RestoredNotice,
  StatusMessage,
  Textarea,
  useAction,
  useLeaving,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { SectionHeader } from './section-header.tsx'

/**
 * Used both to look for unsaved words and to keep them. The two have to agree, or the editor would
 * not open again on words that wait.
 */
const keyOf = (projectId: string) => `quillVane_novelRules:${projectId}`

/** What the assistant has to keep to in everything that it writes for this novel. */
export function NovelRules({ project: { id: projectId, language } }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  // A novel without rules gives an empty string, which leaves undefined to mean that nothing has
  // been read yet.
  const readRules = async () => (await quillVane.getProjectInstructions(projectId))?.content ?? ''
  const {
    value: rules,
    error,
    refresh,
  } = useRead(`novel rules:${projectId}`, readRules, { shows: ['novels'], projectId })
  // Words that were not saved wait where they were written.
  const [isWriting, setWriting] = useState(() => readUnsaved(keyOf(projectId)) !== undefined)
  // Set when the editor ends and cleared when writing starts again, so that the message of success
  // never stands above an open editor.
  const [isSaved, setSaved] = useState(false)
  const write = () => {
    setSaved(false)
    setWriting(true)
  }
  return (
    <section aria-labelledby="novel-rules" className="flex flex-col gap-6">
      <SectionHeader
        id="novel-rules"
        title={t('novel.settings.nav.rules')}
        description={t('novel.settings.rulesDescription')}
        actions={rules && !isWriting ? <Button label={t('common.edit')} onClick={write} /> : undefined}
      />
      {isSaved && <StatusMessage tone="success">{t('novel.settings.rulesSaved')}</StatusMessage>}
      {rules === undefined &&
        (error === undefined ? (
          <Delayed>
            <LoadingState>{t('common.loading')}</LoadingState>
          </Delayed>
        ) : (
          <ErrorState retry={refresh}>{t('novel.settings.rulesLoadError')}</ErrorState>
        ))}
      {rules !== undefined && isWriting && (
        <RulesEditor
          projectId={projectId}
          language={language}
          rules={rules}
          readRules={readRules}
          onEnd={(hasSaved) => {
            // False after leaving and after a save that had nothing to write, so that no success
            // is claimed for either.
            setSaved(hasSaved)
            setWriting(false)
          }}
        />
      )}
      {rules !== undefined &&
        !isWriting &&
        (rules.trim() ? (
          // Whoever writes one rule on each line finds them so.
          <div lang={language} className="wrap-anywhere select-text [&_p]:whitespace-pre-line">
            <Markdown content={rules} />
          </div>
        ) : (
          <div className="flex flex-col items-start gap-3">
            <p>{t('novel.settings.rulesEmpty')}</p>
            <Button variant="primary" label={t('novel.settings.rulesWrite')} onClick={write} />
          </div>
        ))}
    </section>
  )
}

interface RulesEditorProps {
  projectId: string
  language: string
  rules: string
  /**
   * Reads the stored text directly, for a save that has to compare with what is there now and not
   * with the last render.
   */
  readRules: () => Promise<string>
  onEnd: (hasSaved: boolean) => void
}

function RulesEditor({ projectId, language, rules, readRules, onEnd }: RulesEditorProps) {
  const { t } = useTranslation()
  // The stored rules are the starting point: content shows up in form.changes only when the author
  // has changed it.
  const form = useUnsavedForm(keyOf(projectId), { content: rules }, ['content'])
  const { content } = form.fields
  // Both ways out, saving and leaving, come through here: the form is ended before the parent
  // takes the editor away, so that its words are not restored next time.
  const end = (hasSaved: boolean) => {
    form.end()
    onEnd(hasSaved)
  }
  const saving = useAction(async () => {
    // The first function writes and the second reads what is stored now. When the text was changed
    // elsewhere, the first save shows that version and writes nothing; saving again then puts the
    // author's text in its place.
    const saved = await form.save(
      async ({ content: typed }, before) => {
        // Nothing was typed, so nothing is written. Writing the text shown here would undo rules
        // that were saved elsewhere since the editor opened.
        if (typed === undefined) return 'unchanged'
        await quillVane.upsertProjectInstructions({ projectId, content: typed, before })
        return 'written'
      },
      async () => ({ content: await readRules() }),
    )
    // Without a result the editor stays open with the typed text. Both 'written' and 'unchanged'
    // close it, but only the first brings the message of success.
    if (saved) end(saved === 'written')
  }, 'novel.settings.rulesSaveError')
  // Leaves at once when nothing was changed; otherwise the question comes first, and the editor
  // ends only if the author discards the text.
  const { leave, question } = useLeaving(form.changes.content !== undefined, () => end(false))
  return (
    <div className="flex flex-col gap-3">
      <RestoredNotice form={form} />
      <Textarea
        label={t('novel.settings.nav.rules')}
        isLabelHidden
        hasAutoFocus
        width="100%"
        rows={18}
        lang={language}
        placeholder={t('novel.settings.rulesPlaceholder')}
        value={content}
        unseen={form.unseen.content}
        isDisabled={saving.isPending}
        onChange={(typed) => form.change({ content: typed })}
      />
      <div className="flex items-center justify-end gap-2">
        {(saving.error ?? form.unseen.content) !== undefined && (
          <StatusMessage tone="error" className="me-auto">
            {saving.error ?? t('common.unseen')}
          </StatusMessage>
        )}
        <Button variant="ghost" label={t('common.cancel')} isDisabled={saving.isPending} onClick={leave} />
        <Button
          variant="primary"
          label={t('common.save')}
          isLoading={saving.isPending}
          onClick={() => void saving.run()}
        />
      </div>
      {question}
    </div>
  )
}
