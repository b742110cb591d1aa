/*
 * Shows a dialog in which a template is filled in and made into a novel, next to a list of what
 * that novel will have. The outer component reads the template and mounts the form once there is
 * one; until then, or if that fails, the same frame holds a message. The form takes its fields,
 * faults and creation action from useTemplateNovel, puts each fault it can place under its input
 * and lists others below. While a creation is pending, the inputs, the cancel button and closing
 * are blocked.
 */
import { type FormEvent, useId, useRef, useState } from 'react'
import { PROJECT_GENRES, PROJECT_LANGUAGES } from '../../shared/novel/index.ts'
import type { TemplateDetail } from '../../shared/templates/index.ts'
import { Button, Switch, TextInput } from '../kit/index.ts'
import {
  Delayed,
  genreOptions,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  RestoredNotice,
  Selector,
  StatusMessage,
  TaskDialog,
  useRead,
  useTranslation,
} from '../shell/index.ts'
import { templateFaultText } from './fault-text.ts'
import { ContentNames } from './novel-contents.tsx'
import { useTemplateNovel } from './use-template-novel.ts'

interface TemplateNovelDialogProps {
  templateId: string
  /**
   * Called on cancel and on close. A novel that was made doesn't call it from here: the hook opens
   * the new project instead.
   */
  onClose: () => void
}

/** Fills in a template and makes a novel of it. The author sees beforehand what it will have. */
export function TemplateNovelDialog({ templateId, onClose }: TemplateNovelDialogProps) {
  const { t } = useTranslation()
  // Undefined means that no answer has come yet, null that there is no such template. The messages
  // below tell the two apart.
  const { value: template, error } = useTemplate(templateId)
  // Asked before the error, so a template at hand keeps its form even where an error is reported
  // beside it.
  if (template) return <TemplateNovelForm template={template} onClose={onClose} />
  return (
    <TaskDialog
      isOpen
      size="lg"
      title={t('templates.novel.title')}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
    >
      {template === null || error ? (
        <StatusMessage tone="error">{t(error ? 'common.error.server' : 'templates.gone')}</StatusMessage>
      ) : (
        <Delayed>
          <StatusMessage tone="working">{t('common.loading')}</StatusMessage>
        </Delayed>
      )}
    </TaskDialog>
  )
}

/** A template as it is now, for whoever shows it. */
export const useTemplate = (id: string) =>
  useRead<TemplateDetail | null>(`template:${id}`, () => quillVane.getTemplate({ id }), {
    shows: ['templates'],
  })

/**
 * Keeps only `isAsked` as state of its own. What the author writes belongs to the unsaved form
 * inside the hook, which is why it can outlive this component.
 */
function TemplateNovelForm({ template, onClose }: { template: TemplateDetail; onClose: () => void }) {
  const { t } = useTranslation()
  // The submit button stands in the dialog's footer, outside the form element. This id is what
  // ties the two together.
  const formId = useId()
  // Needed to find the first invalid input after a submit that was held back.
  const body = useRef<HTMLFormElement>(null)
  const novel = useTemplateNovel(template)
  const { form, creation, shown, faults } = novel
  const { title, genre, language } = form.fields
  /** Until then nobody is told that they have yet to fill something in. */
  const [isAsked, setIsAsked] = useState(false)

  // One message for each parameter key. The first fault of a parameter wins, and later ones for
  // the same key are passed over.
  const problems = new Map<string, string>()
  for (const fault of faults) {
    const key = fieldOf(fault.values.name)
    // A missing value stays quiet until the first submit. Other faults of a parameter show as soon
    // as they arise.
    if (key && !problems.has(key) && (isAsked || fault.code !== 'valueMissing'))
      problems.set(key, templateFaultText(t, fault))
  }
  // Faults that lead to no parameter are listed under the fields at once, without waiting for a
  // submit. Missing values are kept out of this list.
  const others = faults.filter(({ code, values }) => !fieldOf(values.name) && code !== 'valueMissing')

  /** A name that two bear was filled in last where it comes second. */
  function fieldOf(name: string | number | undefined): string | undefined {
    const { parameters, parameterValues } = novel
    // A fault may name a parameter by its key or by the value filled in for it, so both are
    // compared, the value without outer spaces. If the parameters hero and rival, in this order,
    // both hold 'Lin', a fault named 'Lin' lands on rival.
    const isNamed = (key: string) =>
      key === name || parameterValues[key]?.trim() === String(name ?? '').trim()
    // A fault without a name has to leave here. In the comparison it would become an empty string
    // and match a parameter that was left blank.
    return name === undefined ? undefined : parameters.findLast(({ key }) => isNamed(key))?.key
  }

  // Either starts the creation or, where something is missing or wrong, brings the messages up and
  // moves the focus to the first field concerned.
  const submit = async (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault()
    // A form can be submitted without the button, so a creation under way is guarded here as well.
    if (creation.isPending) return
    // Set before the checks, so that a submit that is held back also brings up the messages about
    // missing values.
    setIsAsked(true)
    // The title is no part of the filled-in template and has no fault of its own, so it is checked
    // apart. One made of spaces counts as empty.
    if (title.trim() && faults.length === 0) {
      await creation.run()
      return
    }
    // The first field that speaks of a problem, once it does.
    requestAnimationFrame(() =>
      body.current?.querySelector<HTMLElement>('input[aria-invalid="true"]')?.focus(),
    )
  }
  // Gives an input its error status, or undefined where there is no message, which leaves the
  // input without one.
  const errorOf = (message: string | undefined) =>
    message ? ({ type: 'error', message } as const) : undefined

  return (
    <TaskDialog
      isOpen
      size="lg"
      purpose={creation.isPending ? 'required' : 'form'}
      title={t('templates.novel.title')}
      description={t('templates.novel.from', { title: novel.wordsOf(template.title) })}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // A wish to close is dropped while the novel is being made, since a failure is reported in
        // this dialog's footer.
        if (!creation.isPending) onClose()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {creation.error && (
            <StatusMessage tone="error" className="me-auto">
              {novel.isRefusedAsChanged ? t('templates.novel.changed') : creation.error}
            </StatusMessage>
          )}
          <Button
            variant="ghost"
            label={t('common.cancel')}
            isDisabled={creation.isPending}
            onClick={() => {
              // Cancel gives up what was written. Closing the dialog the other way doesn't end the
              // form, so its fields are there again at the next opening.
              form.end()
              onClose()
            }}
          />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('common.create')}
            isLoading={creation.isPending}
          />
        </div>
      }
    >
      <RestoredNotice form={form} />
      <div className="grid gap-6 @min-[640px]:grid-cols-[minmax(0,7fr)_minmax(0,4fr)]">
        <form
          id={formId}
          ref={body}
          noValidate
          className="flex flex-col gap-4"
          onSubmit={(event) => void submit(event)}
        >
          <TextInput
            label={t('dashboard.createNovel.titleLabel')}
            width="100%"
            value={title}
            maxLength={300}
            autoComplete="off"
            hasSpellCheck={false}
            hasAutoFocus
            isDisabled={creation.isPending}
            status={errorOf(isAsked && !title.trim() ? t('templates.fault.valueMissing') : undefined)}
            onChange={(value) => novel.change({ title: value })}
          />
          <div className="grid grid-cols-2 gap-4">
            <Selector
              label={t('dashboard.createNovel.genreLabel')}
              width="100%"
              value={genre}
              options={genreOptions.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
              isDisabled={creation.isPending}
              onChange={(value) =>
                novel.change({ genre: PROJECT_GENRES.find((known) => known === value) ?? genre })
              }
            />
            <Selector
              label={t('dashboard.createNovel.languageLabel')}
              width="100%"
              value={language}
              options={PROJECT_LANGUAGE_OPTIONS}
              isDisabled={creation.isPending}
              onChange={(value) =>
                novel.change({ language: PROJECT_LANGUAGES.find((known) => known === value) ?? language })
              }
            />
          </div>
          {novel.parameters.length > 0 && (
            <div className="grid grid-cols-2 items-start gap-4">
              {novel.parameters.map(({ key, label, description }) => (
                <TextInput
                  key={key}
                  label={label || key}
                  description={description || undefined}
                  width="100%"
                  value={novel.parameterValues[key] ?? ''}
                  maxLength={300}
                  autoComplete="off"
                  hasSpellCheck={false}
                  isDisabled={creation.isPending}
                  status={errorOf(problems.get(key))}
                  onChange={(value) => novel.fillIn(key, value)}
                />
              ))}
            </div>
          )}
          {novel.options.length > 0 && (
            <div className="flex flex-col gap-3 border-t border-(--color-border) pt-4">
              {novel.options.map(({ id, question, purpose }) => (
                <Switch
                  key={id}
                  label={novel.wordsOf(question)}
                  description={novel.wordsOf(purpose)}
                  labelPosition="start"
                  labelSpacing="spread"
                  width="100%"
                  value={novel.choices[id]}
                  isDisabled={creation.isPending}
                  onChange={(isOn) => novel.choose(id, isOn)}
                />
              ))}
            </div>
          )}
          {others.map((fault) => {
            // The text also serves as the key of its message in the list.
            const text = templateFaultText(t, fault)
            return (
              <StatusMessage key={text} tone="error">
                {text}
              </StatusMessage>
            )
          })}
        </form>
        <aside className="flex flex-col gap-3 border-(--color-border) @min-[640px]:border-s @min-[640px]:ps-6">
          <p className="font-medium">{t('templates.novel.contents')}</p>
          {shown && <ContentNames structure={shown} language={language} />}
        </aside>
      </div>
    </TaskDialog>
  )
}
