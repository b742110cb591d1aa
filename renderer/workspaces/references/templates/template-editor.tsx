/*
 * Lets an author write a template one kind at a time: the URL says which kind is open, its fields
 * show the live draft, and a preview or the details of the course stand beside them. Fields reach
 * the draft through TemplateEditingContext, which gives them change, remove and lead. Dotted paths
 * such as "structure.beats.2" tie it all together: faults, unseen changes, focus and removal are
 * looked up by them. The preview and the fault messages follow a settled copy of the draft, while
 * saving checks the live one.
 */
import { useNavigate, useSearch } from '@tanstack/react-router'
import { ArrowLeft, Redo2, Undo2 } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { listTemplateIssues, type TemplateDetail } from '../../../../shared/templates/index.ts'
import { Button, Icon, useLatest } from '../../../kit/index.ts'
import {
  cn,
  requireSignedInAccount,
  RestoredNotice,
  Selector,
  StatusMessage,
  useLeaving,
  useSettled,
  useTranslation,
} from '../../../shell/index.ts'
import {
  listParameterUses,
  templateIssueText,
  TemplateNovelDialog,
  templateWords,
} from '../../../templates/index.ts'
import { Course, CourseDetails } from './course/course.tsx'
import { isChoiceUsed } from './draft/choices.ts'
import { isPointedAt, removeAt, type TemplateEdit } from './draft/edits.ts'
import { pathOfPart, type TemplateDraft } from './draft/parts.ts'
import { useTemplateDraft } from './draft/use-template-draft.ts'
import { TemplateEditingContext } from './fields/editing-context.ts'
import { TemplateField } from './fields/template-field.tsx'
import { FirstPage } from './first-page.tsx'
import { Asks } from './kinds/asks.tsx'
import { countKind, KIND_GROUPS, kindOfField, KINDS, type TemplateKind } from './kinds/kinds.ts'
import {
  About,
  Assets,
  Methods,
  Plotlines,
  Relationships,
  Rules,
  Skills,
  Tasks,
  Volumes,
} from './kinds/products.tsx'
import { Preview } from './preview.tsx'
import { ReportSource } from './report-source.tsx'
import { TemplateActions } from './template-actions.tsx'

/**
 * The kinds whose fields need nothing but the draft. "asks" and "course" are left out because they
 * take further props and are drawn separately.
 */
const FIELDS = {
  about: About,
  rules: Rules,
  plotlines: Plotlines,
  assets: Assets,
  relationships: Relationships,
  outline: Volumes,
  tasks: Tasks,
  skills: Skills,
  methods: Methods,
} as const

/**
 * One shared empty list. A fresh [] as default would be a new object at each render and would make
 * the memoised editing context below change every time.
 */
const NONE: never[] = []

interface TemplateEditorProps {
  /** As it is stored now; null when it was deleted, undefined for a new one. */
  template: TemplateDetail | null | undefined
  onOpen: (id: string) => void
  onBack: () => void
}

/** A template to write in: its kinds, the fields of one of them, and what becomes of it in a novel. */
export function TemplateEditor({ template, onOpen, onBack }: TemplateEditorProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { templateSection } = useSearch({ from: '/references' })
  const isNew = template === undefined
  const { draft, form, hasChanges, isGone, change, undo, redo, discard, saving } = useTemplateDraft({
    template,
    onCreated: onOpen,
  })
  /** Costly work follows once the author pauses. */
  const settled = useSettled(draft, 300)
  // A section that is missing from the URL or unknown falls back to "about" for a new template and
  // to "asks" for a stored one.
  const kind = KINDS.find(({ id }) => id === templateSection)?.id ?? (isNew ? 'about' : 'asks')
  const [beatId, setBeatId] = useState<string>()
  const [isMakingNovel, setIsMakingNovel] = useState(false)

  // The open kind lives in the URL. The history entry is replaced, so going back leaves the editor
  // instead of stepping through the kinds visited.
  const openKind = (id: TemplateKind) =>
    void navigate({
      to: '/references',
      search: (search) => ({ ...search, templateSection: id }),
      replace: true,
    })

  const hasContents = KINDS.some(({ id }) => countKind(draft, id) > 0)
  // The reduced first page lasts only while no kind counts any contents. Once one does, or another
  // kind is opened, the list of kinds and the title field in the header appear.
  const isFirstPage = isNew && kind === 'about' && !hasContents

  // A new template begins with its name.
  const [target, setTarget] = useState<{ at: string } | undefined>(isNew ? { at: 'title' } : undefined)
  // Limits the search for a field to this editor, as the query below starts from this element.
  const area = useRef<HTMLDivElement>(null)
  // Moves the focus to the field at the target path. Opening another kind goes through navigation,
  // so the field may not be drawn yet; it is looked for again at each frame until it is there. The
  // cleanup stops an older search, which could otherwise take the focus away from a newer target.
  useEffect(() => {
    if (!target) return
    let frame = 0
    // The first look and at most 30 more, after which the search ends quietly. A path without a
    // field therefore does not keep frames running.
    let tries = 30
    const focus = () => {
      const field = area.current?.querySelector(`[data-at="${target.at}"]`)
      // The first match in document order gets the focus, whichever of these controls it is.
      const control = field?.querySelector<HTMLElement>('[role="textbox"], input, textarea, button')
      if (control) control.focus()
      else if (tries-- > 0) frame = requestAnimationFrame(focus)
    }
    frame = requestAnimationFrame(focus)
    return () => cancelAnimationFrame(frame)
  }, [target])
  // Takes the author to a path: opens the kind it belongs to, selects the beat if it lies in one,
  // and asks for the focus. The kind has to be opened as well, since fields of other kinds are not
  // drawn.
  const lead = (at: string) => {
    openKind(kindOfField(at))
    // "structure.beats.2.title" gives "2" and so selects the id of the third beat. Any other path
    // gives undefined and leaves the selected beat as it was.
    const [, beat] = /^structure\.beats\.(\d+)/.exec(at) ?? []
    if (beat !== undefined) setBeatId(draft.structure.beats?.[Number(beat)]?.id)
    // A new object each time, even for the same path, so that the effect runs again when the
    // author is led to the same place twice.
    setTarget({ at })
  }

  /** Once the author wanted to save, what is wrong is said until it is right. */
  const [isAsked, setAsked] = useState(false)
  // Messages by path, empty until the first attempt to save. A Map keeps the last entry for a key,
  // so the list is reversed to let the first issue win: with A and then B at "title", B is set
  // first and A replaces it.
  const faults = useMemo(
    () =>
      new Map(
        (isAsked ? listTemplateIssues(settled) : [])
          .toReversed()
          .map((issue) => [issue.path.join('.'), templateIssueText(t, issue)]),
      ),
    [isAsked, settled, t],
  )
  const unseen = useMemo(
    () =>
      new Map(
        Object.entries(form.unseen).flatMap(([part, text]) => {
          // The form names parts, whereas fields know paths. A part that has no place in the
          // draft, or no text, is dropped, as no field could show it.
          const at = pathOfPart(draft, part)
          return at === undefined || text === undefined ? [] : [[at, text] as const]
        }),
      ),
    // Where a part stands changes only with what others have saved.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
    [form.unseen],
  )

  // Returns false and leaves the draft untouched when the item is still used elsewhere, so the
  // caller can tell a refusal from a removal.
  const remove = (at: string): boolean => {
    if (isInUse(draft, at)) return false
    change(removeAt(at))
    return true
  }
  const { templateParameters: parameters = NONE, choices = NONE } = draft.structure
  // These three functions are made anew at each render and close over the current draft. Going
  // through this ref keeps them out of the context's changes.
  const latest = useLatest({ change, remove, lead })
  // Fields are drawn anew only when something of this changes, and not with every letter.
  const editing = useMemo(
    () => ({
      parameters,
      choices,
      faults,
      unseen,
      target,
      // The ref is read when the function is called, not when the context is built. Passing
      // change, remove or lead directly would either redraw the fields with every letter or leave
      // them working on an old draft.
      change: (edit: TemplateEdit) => latest.current.change(edit),
      remove: (at: string) => latest.current.remove(at),
      lead: (at: string) => latest.current.lead(at),
    }),
    [parameters, choices, faults, unseen, target, latest],
  )

  // Turns on the fault messages and then saves only a draft without issues. Otherwise it leads to
  // the first issue, if that has a field of its own.
  const save = () => {
    if (!requireSignedInAccount()) return
    setAsked(true)
    // Checks the live draft, not the settled one, which may lack what was written in the last 300
    // milliseconds.
    const [issue] = listTemplateIssues(draft)
    // A path of one step other than "title", such as "structure", concerns the whole and has no
    // single field to lead to. Its message stands above the fields instead.
    if (!issue) void saving.run()
    else if (issue.path.length > 1 || issue.path[0] === 'title') lead(issue.path.join('.'))
  }
  const { leave, question } = useLeaving(hasChanges, () => {
    form.end()
    onBack()
  })
  // Ctrl or Cmd with Z undoes; with Shift+Z or Y it redoes. It is attached to the capture phase,
  // so it runs before the handlers of the fields and works on the whole draft rather than on one
  // input.
  const followKeys = (event: KeyboardEvent<HTMLElement>) => {
    const { key, ctrlKey, metaKey, shiftKey, currentTarget, target: element } = event
    // With Shift held the key arrives as "Z", so case is levelled before comparing.
    const letter = key.toLowerCase()
    if (!(ctrlKey || metaKey) || !['z', 'y'].includes(letter)) return
    // React passes events up the component tree, even from a dialog drawn elsewhere in the DOM.
    // Such a key press is left to the dialog.
    if (!currentTarget.contains(element as Node)) return
    // The key is taken even when there is nothing to undo or redo. Otherwise the browser's own
    // undo would change an input apart from the draft's history.
    event.preventDefault()
    event.stopPropagation()
    if (letter === 'y' || shiftKey) redo?.()
    else undo?.()
  }

  const Fields = kind === 'asks' || kind === 'course' ? undefined : FIELDS[kind]
  // Handed to both the course and its details, so that selecting a beat in one shows it in the
  // other.
  const course = { draft, selectedId: beatId, onSelect: setBeatId }
  // Decides between the button for saving and the one for making a novel. A new or deleted
  // template has to be stored first, even without changes, because a novel is made from the stored
  // template by its id.
  const isToBeSaved = hasChanges || isNew || isGone
  return (
    <TemplateEditingContext value={editing}>
      <div ref={area} className="@container/template flex h-full min-h-0 flex-col">
        <header
          className="flex h-12 shrink-0 items-center gap-1 border-b border-(--color-border) ps-2 pe-5"
          onKeyDownCapture={followKeys}
        >
          <Button variant="ghost" icon={ArrowLeft} label={t('templates.list.title')} onClick={onBack} />
          <h1 className="sr-only">{templateWords(draft.title, parameters) || t('templates.create')}</h1>
          {!isFirstPage && (
            <div className="min-w-0 shrink">
              <TemplateField at="title" label={t('templates.field.title')} value={draft.title} isTitle />
            </div>
          )}
          <span className="grow" />
          <Button
            variant="ghost"
            isIconOnly
            icon={Undo2}
            label={t('textLint.card.undo')}
            isDisabled={!undo}
            onClick={undo}
          />
          <Button
            variant="ghost"
            isIconOnly
            icon={Redo2}
            label={t('templates.edit.redo')}
            isDisabled={!redo}
            onClick={redo}
          />
          {template && (
            <TemplateActions
              template={template}
              onOpen={onOpen}
              onDeleted={() => {
                form.end()
                onBack()
              }}
            />
          )}
          {isToBeSaved ? (
            <>
              {hasChanges && (
                <Button
                  variant="ghost"
                  label={t('common.unsaved.discard')}
                  onClick={isNew || isGone ? leave : discard}
                />
              )}
              <Button
                variant="primary"
                label={t(isNew ? 'common.create' : 'common.save')}
                isLoading={saving.isPending}
                onClick={save}
              />
            </>
          ) : (
            <Button
              variant="primary"
              label={t('templates.novel.title')}
              onClick={() => setIsMakingNovel(true)}
            />
          )}
        </header>
        <div className="flex min-h-0 grow @max-[760px]/template:flex-col">
          <nav
            aria-label={t('templates.edit.kinds')}
            hidden={isFirstPage}
            className="w-[216px] shrink-0 overflow-y-auto px-3 pt-4 pb-6 [scrollbar-width:none] @max-[760px]/template:hidden"
          >
            {KIND_GROUPS.map(({ titleKey, kinds }) => (
              <section key={kinds[0]!.id}>
                {titleKey && (
                  <h2 className="px-2 pt-3 pb-1 text-(length:--text-supporting-size) leading-5 font-normal text-(--color-text-secondary)">
                    {t(titleKey)}
                  </h2>
                )}
                <ul>
                  {kinds.map(({ id, labelKey, icon }) => (
                    <li key={id}>
                      <button
                        type="button"
                        aria-current={id === kind ? 'page' : undefined}
                        className="group flex h-8 w-full items-center gap-2 rounded-(--radius-element) px-2 text-start hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted) aria-[current]:font-medium"
                        onClick={() => openKind(id)}
                      >
                        <Icon
                          icon={icon}
                          className="text-(--color-icon-secondary) group-aria-[current]:text-(--color-icon-accent)"
                        />
                        <span className="grow truncate">{t(labelKey)}</span>
                        <Count draft={draft} kind={id} />
                      </button>
                    </li>
                  ))}
                </ul>
              </section>
            ))}
          </nav>
          <div hidden={isFirstPage} className="px-6 pt-4 @min-[760px]/template:hidden">
            <Selector
              label={t('templates.edit.kinds')}
              isLabelHidden
              width="100%"
              value={kind}
              options={KINDS.map(({ id, labelKey, icon }) => ({ value: id, label: t(labelKey), icon }))}
              onChange={(id) => openKind(KINDS.find((known) => known.id === id)?.id ?? kind)}
            />
          </div>
          <div className="flex min-h-0 min-w-0 grow @max-[1040px]/template:block @max-[1040px]/template:overflow-y-auto">
            <div
              className={cn(
                '@container min-w-0 grow overflow-y-auto px-6 pt-4 pb-8 [scrollbar-width:none] @max-[1040px]/template:overflow-visible',
                !isFirstPage &&
                  'border-(--color-border) @min-[760px]/template:border-s @min-[1040px]/template:border-e',
              )}
              onKeyDownCapture={followKeys}
            >
              <RestoredNotice form={form} />
              {saving.error && (
                <StatusMessage tone="error" className="mb-4">
                  {saving.error}
                </StatusMessage>
              )}
              {isGone && (
                <StatusMessage tone="warning" className="mb-4">
                  {t('templates.edit.isGone')}
                </StatusMessage>
              )}
              {unseen.size > 0 && (
                <StatusMessage
                  tone="warning"
                  className="mb-4"
                  action={
                    <Button
                      variant="ghost"
                      size="sm"
                      label={t('templates.edit.showUnseen')}
                      onClick={() => lead([...unseen.keys()][0]!)}
                    />
                  }
                >
                  {t('templates.edit.changedElsewhere')}
                </StatusMessage>
              )}
              {!isFirstPage && faults.has('title') && (
                <StatusMessage tone="error" className="mb-4">
                  {t('templates.field.title')}: {faults.get('title')}
                </StatusMessage>
              )}
              {faults.has('structure') && (
                <StatusMessage tone="error" className="mb-4">
                  {faults.get('structure')}
                </StatusMessage>
              )}
              {kind === 'asks' && <Asks draft={draft} settled={settled} />}
              {kind === 'course' && <Course {...course} />}
              {isFirstPage ? (
                <FirstPage draft={draft} onOpenKind={openKind} />
              ) : (
                Fields && <Fields draft={draft} />
              )}
              {kind === 'about' && template?.provenance && <ReportSource source={template.provenance} />}
            </div>
            <aside
              aria-label={t('novel.export.preview')}
              hidden={!hasContents && kind !== 'course'}
              className={cn(
                '@container w-[336px] shrink-0 overflow-y-auto px-6 pt-4 pb-8 [scrollbar-width:none]',
                '@max-[1040px]/template:w-full @max-[1040px]/template:overflow-visible @max-[1040px]/template:border-t @max-[1040px]/template:border-(--color-border)',
              )}
            >
              {kind === 'course' ? (
                <div onKeyDownCapture={followKeys}>
                  <CourseDetails {...course} />
                </div>
              ) : (
                <Preview draft={settled} kind={kind} />
              )}
            </aside>
          </div>
        </div>
        {question}
        {isMakingNovel && template && (
          <TemplateNovelDialog templateId={template.id} onClose={() => setIsMakingNovel(false)} />
        )}
      </div>
    </TemplateEditingContext>
  )
}

/**
 * Draws nothing for a count of zero, so empty kinds show only their name.
 */
function Count({ draft, kind }: { draft: TemplateDraft; kind: TemplateKind }) {
  const count = countKind(draft, kind)
  return count > 0 ? (
    <span className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
      {count}
    </span>
  ) : null
}

/** What is named or pointed at elsewhere stays until that is gone. */
function isInUse(draft: TemplateDraft, at: string): boolean {
  // Walks the path one step at a time: "structure.choices.0" goes from the draft to structure, to
  // choices, to the first choice. The path must lead to an existing item; a missing one would
  // throw here or in the next line.
  const item = at.split('.').reduce<unknown>((whole, step) => (whole as Record<string, unknown>)[step], draft)
  const { id, key } = item as { id?: string; key?: string }
  // The key is asked first: an item with a key counts as used when that key is among the parameter
  // uses, whatever its id. An item with neither key nor id can be removed freely.
  if (key !== undefined) return listParameterUses(draft).has(key)
  if (id === undefined) return false
  // Choices have a check of their own; for other items with an id it matters whether something
  // points at them.
  return at.startsWith('structure.choices.') ? isChoiceUsed(draft, id) : isPointedAt(draft, id)
}
