/*
 * Shows and edits the course of a template: `Course` draws phases and beats over the percent of
 * the novel, and `CourseDetails` edits the chosen beat or, without one, the list of phases. Both
 * get the same draft and selection from their parent, so a click in the timeline decides what the
 * details show. Neither keeps a copy of the beats: edits go through the editing context as changes
 * addressed by path, such as `structure.beats.2`. Only the visible range and the last refused
 * removal are local state.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { NARRATIVE_ROLES, TEMPLATE_LIMITS, type TemplateBeat } from '../../../../../shared/templates/index.ts'
import { Button, Heading, MultiSelector, Slider } from '../../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../../shell/index.ts'
import { templateWords } from '../../../../templates/index.ts'
import { append, put } from '../draft/edits.ts'
import type { TemplateDraft } from '../draft/parts.ts'
import { ChoiceField, NumberField } from '../fields/choice-field.tsx'
import { useTemplateEditing } from '../fields/editing-context.ts'
import { Entry, EntryList } from '../fields/entry.tsx'
import { TemplateField } from '../fields/template-field.tsx'
import { tooLateFor } from './beats.ts'
import { Timeline } from './timeline.tsx'

/**
 * One shared array, so that a draft without beats or phases yields the same reference on each
 * render. As `never[]` it fits either element type.
 */
const NONE: never[] = []
/**
 * Start of the address of a beat; its index in the array follows, so an address is only good for
 * the order of the current draft.
 */
const BEATS = 'structure.beats'
const PHASES = 'structure.phases'

interface CourseProps {
  draft: TemplateDraft
  selectedId: string | undefined
  /**
   * Undefined clears the selection, which brings the phases back into the details.
   */
  onSelect: (id: string | undefined) => void
}

/** How the story runs: what happens when, by the methods that it serves. */
export function Course({ draft: { sections, structure }, selectedId, onSelect }: CourseProps) {
  const { t } = useTranslation()
  const { change, parameters } = useTemplateEditing()
  const { beats = NONE, phases = NONE } = structure
  // What is visible, in percent; a view setting that is not written to the draft. Phases are
  // clipped to it: with 20 to 60 visible, a phase from 10 to 40 stands at left 0% with a width of
  // (40 - 20) / 40 = 50%. The slider keeps its thumbs apart because this span is a divisor here
  // and in the timeline.
  const [range, setRange] = useState<readonly [number, number]>([0, 100])
  // Called with undefined, it asks whether any beat belongs to no section.
  const ofSection = (id: string | undefined) => beats.some(({ sectionId }) => sectionId === id)
  // Sections without beats get no track, and the one for beats without a section comes last. The
  // order matters to `Timeline`, which picks the colour by position.
  const tracks = [
    ...sections
      .filter(({ id }) => ofSection(id))
      .map(({ id, title }) => ({ id, title: templateWords(title, parameters) })),
    ...(ofSection(undefined) ? [{ title: t('templates.course.story') }] : []),
  ]
  const add = () => {
    // Without a `sectionId` the new beat lands in the story track. Its label is translated once,
    // here, and then stored as ordinary text.
    const beat: TemplateBeat = {
      id: crypto.randomUUID(),
      label: t('templates.course.newBeat'),
      role: 'setup',
      start: 0,
      end: 10,
      after: [],
    }
    change(append(BEATS, beat))
    // The id was made above rather than by the edit, so the new beat can be selected at once.
    onSelect(beat.id)
  }
  return (
    <section aria-label={t('templates.field.beats')}>
      <header className="mb-2 flex min-h-7 items-center">
        <Heading level={3} accessibilityLevel={2} className="grow">
          {t('templates.field.beats')}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          icon={Plus}
          label={t('templates.course.newBeat')}
          isDisabled={beats.length >= TEMPLATE_LIMITS.beats}
          onClick={add}
          className="-me-2"
        />
      </header>
      {phases.length > 0 && (
        <ol className="relative h-7 border-y border-(--color-border) text-(length:--text-supporting-size) leading-7">
          {phases
            .filter(({ start, end }) => end > range[0] && start < range[1])
            .map(({ id, label, start, end }) => (
              <li
                key={id}
                className="absolute truncate border-s border-(--color-border) ps-2"
                style={{
                  left: `${((Math.max(start, range[0]) - range[0]) / (range[1] - range[0])) * 100}%`,
                  width: `${((Math.min(end, range[1]) - Math.max(start, range[0])) / (range[1] - range[0])) * 100}%`,
                }}
              >
                {templateWords(label, parameters)}{' '}
                <span className="text-(--color-text-secondary)">{start}%</span>
              </li>
            ))}
        </ol>
      )}
      <Timeline
        beats={beats}
        phases={phases}
        tracks={tracks}
        range={range}
        selected={beats.find(({ id }) => id === selectedId)}
        onSelect={onSelect}
        onMove={(beat) => change(put(`${BEATS}.${beats.findIndex(({ id }) => id === beat.id)}`, beat))}
      />
      {beats.length > 0 && (
        <div className="mt-4 ms-auto flex max-w-80 flex-col border-t border-(--color-border) pt-3">
          <Slider
            label={t('templates.course.range', { start: range[0], end: range[1] })}
            isRange
            value={range}
            minStepsBetweenThumbs={5}
            onChange={setRange}
          />
        </div>
      )}
    </section>
  )
}

/** The chosen beat; with none, the phases. */
export function CourseDetails({ draft: { sections, structure }, selectedId, onSelect }: CourseProps) {
  const { t } = useTranslation()
  const { change, lead, remove, parameters } = useTemplateEditing()
  const { beats = NONE, phases = NONE } = structure
  // This is -1 when nothing is selected or the selected beat is gone; `beats[-1]` is then
  // undefined, and the phases are shown.
  const index = beats.findIndex(({ id }) => id === selectedId)
  const beat = beats[index]
  const words = (text: string) => templateWords(text, parameters)
  // Holds the id of the beat and not a mere flag, so the warning disappears when another beat is
  // chosen. As a hook it has to stand before the early return below.
  const [refusedId, setRefusedId] = useState<string>()
  if (!beat) {
    const add = () => {
      // A new phase begins where the last in the list ends: at 0 if there is none, and at 99 at
      // the latest, so that it still spans one percent up to 100.
      const start = Math.min(99, phases.at(-1)?.end ?? 0)
      change(append(PHASES, { id: crypto.randomUUID(), label: '', start, end: 100 }))
      // `phases` is still the list from before the change, so its length is the index of the entry
      // just appended: with three phases, `structure.phases.3.label`.
      lead(`${PHASES}.${phases.length}.label`)
    }
    return (
      <EntryList
        title={t('templates.course.phases')}
        onAdd={phases.length < TEMPLATE_LIMITS.phases ? add : undefined}
      >
        {phases.map(({ id, label, start, end }, place) => (
          <Entry key={id} at={`${PHASES}.${place}`} title={label} note={`${start}% — ${end}%`}>
            <TemplateField at={`${PHASES}.${place}.label`} label={t('assets.table.name')} value={label} />
            <Span at={`${PHASES}.${place}`} start={start} end={end} />
          </Entry>
        ))}
      </EntryList>
    )
  }
  // The fields below extend this address, so each edit touches one property of the beat and leaves
  // the others alone.
  const at = `${BEATS}.${index}`
  // `after` holds ids of other beats. The beat itself is not offered among the choices, and a
  // selection is cut to its first 16.
  const { label, role, sectionId, start, end, after } = beat
  return (
    <section aria-label={words(label)} className="flex flex-col gap-3">
      <header className="flex items-center">
        <Heading level={3} accessibilityLevel={2} className="min-w-0 grow truncate">
          {words(label)}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Trash2}
          label={t('assets.workbench.stateRemoveRow')}
          onClick={() => {
            // `remove` reports whether it went through. If so, the selection must go too, since
            // its id no longer names a beat; if not, the beat stays open with the warning.
            if (remove(at)) onSelect(undefined)
            else setRefusedId(beat.id)
          }}
        />
      </header>
      {refusedId === beat.id && <StatusMessage tone="warning">{t('templates.edit.inUse')}</StatusMessage>}
      <TemplateField key={beat.id} at={`${at}.label`} label={t('assets.table.name')} value={label} />
      <ChoiceField
        at={`${at}.sectionId`}
        label={t('templates.field.sections')}
        value={sectionId}
        none={t('templates.course.story')}
        options={sections.map(({ id, title }) => ({ value: id, label: words(title) }))}
      />
      <ChoiceField
        at={`${at}.role`}
        label={t('templates.course.role')}
        value={role}
        options={NARRATIVE_ROLES.map((value) => ({ value, label: t(`templates.role.${value}`) }))}
      />
      <Span at={at} start={start} end={end} />
      <div data-at={`${at}.after`}>
        <MultiSelector
          label={t('templates.course.after')}
          width="100%"
          triggerDisplay="badges"
          value={after}
          options={beats
            .filter(({ id }) => id !== beat.id)
            .map((other) => ({ value: other.id, label: words(other.label) }))}
          onChange={(ids) => change(put(`${at}.after`, ids.slice(0, 16)))}
        />
      </div>
      {tooLateFor(beat, beats).map((other) => (
        <StatusMessage key={other.id} tone="warning">
          {t('templates.course.tooEarly', { name: words(other.label), end: other.end, start })}
        </StatusMessage>
      ))}
    </section>
  )
}

/**
 * Serves beats and phases alike, as only the address differs. Each number bounds the other: for 10
 * to 40, the start may lie between 0 and 40 and the end between 10 and 100, so both may be equal.
 */
const Span = ({ at, start, end }: { at: string; start: number; end: number }) => {
  const { t } = useTranslation()
  return (
    <div className="grid grid-cols-2 gap-3">
      <NumberField
        at={`${at}.start`}
        label={t('templates.field.from')}
        value={start}
        min={0}
        max={end}
        unit="%"
        isInteger={false}
      />
      <NumberField
        at={`${at}.end`}
        label={t('templates.field.to')}
        value={end}
        min={start}
        max={100}
        unit="%"
        isInteger={false}
      />
    </div>
  )
}
