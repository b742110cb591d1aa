import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { TemplateDetail } from '../../../../../shared/templates/index.ts'
import {
  handOverUnsaved,
  keepUnsaved,
  quillVane,
  useAction,
  useUnsavedForm,
} from '../../../../shell/index.ts'
import { NEW_TEMPLATE } from '../../search.ts'
import type { TemplateEdit } from './edits.ts'
import { changesBetween, draftOf, isSame, isText, type Parts, partsOf } from './parts.ts'

const draftKey = (id: string) => `quillVane_template:${id}`

interface Step {
  before: Parts
  after: Parts
  at: number
}

const MAX_STEPS = 50
/** What is typed without a pause of this length is undone at once. */
const STEP_PAUSE_MS = 1000

interface Editing {
  /** As it is stored now; null when somebody has deleted it, undefined for a new one. */
  template: TemplateDetail | null | undefined
  /** It is stored as another template than before. */
  onCreated: (id: string) => void
}

/** A template while its author changes it. */
export function useTemplateDraft({ template, onCreated }: Editing) {
  const [opened] = useState<Parts>(() => (template ? partsOf(template) : { scaffoldVersion: 2 }))
  const [id] = useState(template?.id ?? NEW_TEMPLATE)
  const form = useUnsavedForm<Parts>(draftKey(id), opened, isText)
  /** What is stored, as far as this page knows. */
  const known = useRef({ hash: template?.contentHash, updatedAt: template?.updatedAt ?? 0, parts: opened })

  const previous = useRef<ReturnType<typeof draftOf>>(undefined)
  const { fields } = form
  // Its objects stay the same as long as their texts do.
  // oxlint-disable-next-line react-hooks/refs
  const draft = useMemo(() => draftOf(fields, previous.current), [fields])
  const now = useRef({ draft, parts: fields })
  useLayoutEffect(() => {
    previous.current = draft
    now.current = { draft, parts: fields }
  }, [draft, fields])

  const write = (changes: Parts) => {
    // What was never there needs no word that it is gone.
    const isUnknown = (name: string) => known.current.parts[name] === undefined
    const written = Object.fromEntries(
      Object.entries({ ...changes, intentId: null }).map(([name, value]) => [
        name,
        value === null && isUnknown(name) ? undefined : value,
      ]),
    )
    form.change(written)
    const parts = { ...now.current.parts, ...written }
    now.current = { parts, draft: draftOf(parts, now.current.draft) }
  }

  const [past, setPast] = useState<readonly Step[]>([])
  const [future, setFuture] = useState<readonly Step[]>([])
  const change = (edit: TemplateEdit) => {
    const { parts } = now.current
    const after = changesBetween(now.current.draft, edit(now.current.draft), parts)
    const names = Object.keys(after)
    if (names.length === 0) return
    const before = Object.fromEntries(names.map((name) => [name, parts[name] ?? null]))
    write(after)
    const at = Date.now()
    setFuture([])
    setPast((steps) => {
      const last = steps.at(-1)
      const goesOn = last && at - last.at < STEP_PAUSE_MS && Object.keys(last.after).join() === names.join()
      return goesOn
        ? [...steps.slice(0, -1), { before: last.before, after, at }]
        : [...steps, { before, after, at }].slice(-MAX_STEPS)
    })
  }
  const undo = () => {
    const step = past.at(-1)
    if (!step) return
    write(step.before)
    setPast(past.slice(0, -1))
    setFuture([step, ...future])
  }
  const redo = () => {
    const [step, ...rest] = future
    if (!step) return
    write(step.after)
    setPast([...past, { ...step, at: 0 }])
    setFuture(rest)
  }

  /** The parts of what others have saved, with those that they have taken away. */
  const takeOver = (stored: TemplateDetail): Parts => {
    const parts = partsOf(stored)
    const changed = Object.keys(form.changes)
    for (const name of Object.keys(known.current.parts)) {
      const item = name.slice(0, name.lastIndexOf('.') + 1)
      // What its author is writing in stays.
      const isKept =
        name.includes(':') && !(`${item}place` in parts) && changed.some((one) => one.startsWith(item))
      parts[name] ??= isKept ? known.current.parts[name] : null
    }
    known.current = { hash: stored.contentHash, updatedAt: stored.updatedAt, parts }
    return parts
  }

  const [isGone, setGone] = useState(false)
  const create = async () => {
    const { intentId = crypto.randomUUID() } = now.current.parts as { intentId?: string }
    const sent = now.current
    // Until it is answered, the same request makes the same template.
    form.change({ intentId })
    now.current = { ...sent, parts: { ...sent.parts, intentId } }
    // On the disk before the template is: after a crash in between, it would be made again.
    await handOverUnsaved()
    try {
      const created = await quillVane.createTemplate({ ...sent.draft, intentId })
      const parts = partsOf(created)
      const typed = changesBetween(sent.draft, now.current.draft, parts)
      form.end()
      if (Object.keys(typed).length > 0)
        keepUnsaved(draftKey(created.id), {
          changes: typed,
          before: Object.fromEntries(Object.keys(typed).map((name) => [name, parts[name] ?? null])),
        })
      onCreated(created.id)
    } catch (error) {
      if (error instanceof Error && 'code' in error) write({})
      throw error
    }
  }
  const saving = useAction(async () => {
    if (id === NEW_TEMPLATE || isGone || template === null) return create()
    const saved = await form.save(
      async (changes) => {
        const parts = { ...known.current.parts, ...changes }
        const answer = await quillVane.saveTemplate({
          id,
          expectedContentHash: known.current.hash!,
          ...draftOf(parts),
        })
        if (answer.status === 'conflict')
          throw Object.assign(new Error('It was changed.'), { code: 'CONFLICT' })
        if (answer.status === 'saved') {
          const { contentHash: hash, updatedAt } = answer.template
          known.current = { hash, updatedAt, parts }
        }
        return answer.status
      },
      async () => {
        const stored = await quillVane.getTemplate({ id })
        return stored ? takeOver(stored) : known.current.parts
      },
    )
    if (saved === 'unavailable') setGone(true)
    if (saved === 'saved') {
      setPast([])
      setFuture([])
    }
  }, 'settings.skills.saveFailed')

  // What the assistant or another window saves stands here at once, beside what the author has not saved.
  const catchUp = useEffectEvent((stored: TemplateDetail) => {
    const { hash, updatedAt, parts } = known.current
    // After a save, the page shows for a moment what was read before.
    if (stored.contentHash === hash || stored.updatedAt < updatedAt) return
    const news = Object.entries(takeOver(stored)).filter(([name, value]) => !isSame(value, parts[name]))
    form.catchUp(Object.fromEntries(news))
  })
  useEffect(() => {
    if (template && !saving.isPending) catchUp(template)
  }, [template, saving.isPending])

  return {
    draft,
    form,
    hasChanges: Object.keys(form.changes).some((name) => name !== 'intentId'),
    isGone: isGone || template === null,
    change,
    undo: past.length > 0 ? undo : undefined,
    redo: future.length > 0 ? redo : undefined,
    /** Can be undone. */
    discard: () => change(() => draftOf(known.current.parts)),
    saving,
  }
}
