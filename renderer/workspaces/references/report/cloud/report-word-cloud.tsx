/*
 * Shows the words of a report as buttons and leaves their places to `turnCloud`, which writes to
 * the elements directly. React keeps the buttons, their labels and the line on the selected word.
 * The handle in `cloud` carries the arrow keys and the buttons at the foot to the sphere. A choice
 * comes either from a pointer released on a word or from a click, and both reach the parent, which
 * holds the selection.
 */
import { ArrowLeft, ArrowRight, RotateCcw } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import type { ResearchReportStatistics } from '../../../../../shared/research/index.ts'
import { Button, useLatest } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { useReportDocument } from '../markdown/report-document.ts'
import { CloudMist } from './cloud-mist.tsx'
import { type Cloud, turnCloud } from './turn-cloud.ts'

interface ReportWordCloudProps {
  words: ResearchReportStatistics['words']
  sourceUnitCount: number
  /** Of none of them, the most frequent one is shown. */
  selectedWord: string
  onSelectWord: (word: string) => void
}

/** What the book speaks of most, on a sphere that the reader can turn. */
export function ReportWordCloud({
  words,
  sourceUnitCount,
  selectedWord,
  onSelectWord,
}: ReportWordCloudProps) {
  const { t, lang } = useTranslation()
  const { language } = useReportDocument()
  const host = useRef<HTMLDivElement>(null)
  const cloud = useRef<Cloud>(undefined)
  // The sphere outlives single renders, so it asks for the callback at the moment of a choice. A
  // parent that passes a new function each time does not cause it to be built again.
  const select = useLatest(onSelectWord)
  // `words` must hold at least one entry, since the first stands in for a selection that is not
  // among them.
  const selected = words.find(({ text }) => text === selectedWord) ?? words[0]!
  // Runs before the browser paints, so the words are not seen piled up without their places.
  // Another selection or other words stop the old sphere and build a new one, with the selected
  // word in front.
  useLayoutEffect(() => {
    if (!host.current) return
    const turning = turnCloud(host.current, {
      words,
      selected: selected.text,
      onSelect: (word) => select.current(word),
    })
    cloud.current = turning
    return () => {
      cloud.current = undefined
      turning.stop()
    }
  }, [words, selected.text, select])
  const press = (event: KeyboardEvent) => {
    // Other keys find no entry and keep their usual effect, such as Tab moving on to the next
    // word.
    const way = ({ ArrowLeft: -1, ArrowRight: 1 } as const)[event.key]
    if (!way) return
    event.preventDefault()
    cloud.current?.turn(way)
  }
  const control = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
  const times = (count: number) => t('reportReader.wordCount', { count: count.toLocaleString(lang) })
  return (
    <div className="report-cloud">
      <CloudMist />
      <div
        ref={host}
        className="report-cloud-orbit"
        role="group"
        aria-label={t('reportReader.cloudDrag')}
        onKeyDown={press}
      >
        {words.map(({ text, count }) => (
          <button
            key={text}
            type="button"
            className="report-cloud-word manuscript"
            lang={language}
            data-word={text}
            aria-label={`${text} · ${times(count)}`}
            aria-pressed={text === selected.text}
            onClick={() => {
              // Releasing the pointer on a word has chosen it already, so the click that follows
              // is dropped. Enter and Space come without such a release and pass.
              if (cloud.current?.takesClicks()) onSelectWord(text)
            }}
          >
            {text}
          </button>
        ))}
      </div>
      <div className="report-cloud-foot">
        <p aria-live="polite">
          <strong className="manuscript" lang={language}>
            {selected.text}
          </strong>{' '}
          <span className="report-secondary">
            {times(selected.count)} {t('reportReader.wordCloudScope', { count: sourceUnitCount })}
          </span>
        </p>
        <Button
          {...control}
          icon={ArrowLeft}
          label={t('reportReader.rotateLeft')}
          onClick={() => cloud.current?.turn(-1)}
        />
        <Button
          {...control}
          icon={ArrowRight}
          label={t('reportReader.rotateRight')}
          onClick={() => cloud.current?.turn(1)}
        />
        <Button
          {...control}
          icon={RotateCcw}
          label={t('reportReader.resetCloud')}
          onClick={() => cloud.current?.home()}
        />
      </div>
    </div>
  )
}
