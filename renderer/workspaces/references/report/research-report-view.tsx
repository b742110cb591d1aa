/*
 * Puts a whole report together and holds the state its parts share: the notes, the open drawer,
 * the selected word and how many sections are drawn. The structure is worked out once per snapshot
 * and feeds the hero, the contents and the drawing count. Text components get their language,
 * glossary and statistics through a context, while what concerns notes travels as one reading
 * object. Passages for the chat and for writing both end in askAboutPassage.
 */
import { ArrowLeft, StickyNote } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import type { ReportPlace, ResearchReport } from '../../../../shared/research/index.ts'
import { Button } from '../../../kit/index.ts'
import { ErrorState, useTranslation } from '../../../shell/index.ts'
import { askAboutPassage } from './actions/ask-about-passage.ts'
import { ReportActions } from './actions/report-actions.tsx'
import { ReportDeletion } from './actions/report-deletion.tsx'
import { glossaryOf, type ReportDocument, ReportDocumentContext } from './markdown/report-document.ts'
import { ReportNotesDrawer } from './notes/report-notes-drawer.tsx'
import type { ReportReading } from './notes/report-reading.ts'
import { useNoteCount } from './notes/unsaved-notes.ts'
import { useReportNotes } from './notes/use-report-notes.ts'
import { ReportHero } from './panels/report-hero.tsx'
import { reportAngle } from './report-title.ts'
import { ResearchReportContent, shownSections } from './research-report-content.tsx'
import { reportStructure } from './structure/report-structure.ts'
import { useDrawnSections } from './use-drawn-sections.ts'
import { useReadingPosition } from './use-reading-position.ts'
import './report.css'

interface ResearchReportViewProps {
  report: ResearchReport
  /** Left out beside a conversation, where a header says what this is, and closes it. */
  onBack?: () => void
  /** Given, the report can be deleted here. */
  onDeleted?: () => void
}

/** One report, to be read, marked and used. Nothing of one stays when another one takes its place. */
export function ResearchReportView(props: ResearchReportViewProps) {
  // A new id makes React mount a new Report, which resets drawer, selected word and all other
  // state below it.
  return <Report key={props.report.id} {...props} />
}

/**
 * Being undefined means closed. Opened by the button, it has no active note and a request of 0.
 */
interface Drawer {
  activeNoteId?: string
  /** Rises whenever a note was opened in the text. */
  focusRequest: number
}

function Report({ report, onBack, onDeleted }: ResearchReportViewProps) {
  const { t } = useTranslation()
  const { id, snapshot, language } = report
  const structure = useMemo(() => reportStructure(snapshot), [snapshot])
  // Counts only the sections the contents will show, the same list that is cut by drawn there.
  const { drawn, drawAll } = useDrawnSections(shownSections(structure).length)
  const article = useReadingPosition(`report:${id}`)
  const notebook = useReportNotes(id)
  const [drawer, setDrawer] = useState<Drawer>()
  const [selectedWord, setSelectedWord] = useState('')

  // Works from the state before, so it needs no dependencies and keeps its identity. From a closed
  // drawer the request becomes 1; opening the same note again makes it 2, a change that can be
  // noticed although the id is the same.
  const openNote = useCallback(
    (activeNoteId: string) =>
      setDrawer((before) => ({ activeNoteId, focusRequest: (before?.focusRequest ?? 0) + 1 })),
    [],
  )
  // The place of the passage is part of the signature but is not used: the text and the report are
  // enough.
  const chat = useCallback((_section: ReportPlace, text: string) => askAboutPassage(text, report), [report])
  const { notes, save: saveNote, remove: removeNote } = notebook
  // Taken out of the drawer so that reading depends on the id alone. A higher focusRequest for the
  // same note then leaves reading as it was.
  const activeNoteId = drawer?.activeNoteId
  // Memoized because it is handed to the contents, the drawer, the button and the deletion; it
  // changes only with one of the values listed.
  const reading = useMemo(
    (): ReportReading => ({ reportId: id, notes, activeNoteId, openNote, saveNote, removeNote, chat }),
    [id, notes, activeNoteId, openNote, saveNote, removeNote, chat],
  )
  // Only version 4 has terms and statistics. An earlier snapshot gets the glossary of an empty
  // list and no statistics key at all, as spreading false adds nothing.
  const reportDocument = useMemo(
    (): ReportDocument => ({
      language,
      ...glossaryOf(snapshot.version === 4 ? snapshot.terms : []),
      ...(snapshot.version === 4 && { statistics: snapshot.statistics }),
      write: (text) => askAboutPassage(text, report),
    }),
    [snapshot, language, report],
  )
  return (
    <ReportDocumentContext value={reportDocument}>
      <article ref={article} className="report">
        <header className="report-masthead">
          {onBack && <ResearchReportBackButton onBack={onBack} />}
          <ReportFacts report={report} isNamed={onBack === undefined} />
          <NotesButton
            reading={reading}
            isOpen={drawer !== undefined}
            onPress={() => setDrawer(drawer ? undefined : { focusRequest: 0 })}
          />
          <ReportActions report={report} />
        </header>
        {notebook.failed && (
          <ErrorState retry={notebook.retry}>{t('reportReader.notesLoadFailed')}</ErrorState>
        )}
        <ReportHero
          report={report}
          structure={structure}
          selectedWord={selectedWord}
          onSelectWord={setSelectedWord}
        />
        <div className="report-workbench" data-drawer={drawer ? 'open' : undefined}>
          <ResearchReportContent
            snapshot={snapshot}
            reading={reading}
            structure={structure}
            drawn={drawn}
            drawAll={drawAll}
          />
          {drawer && (
            <ReportNotesDrawer
              reading={reading}
              focusRequest={drawer.focusRequest}
              onReveal={drawAll}
              onClose={() => setDrawer(undefined)}
            />
          )}
        </div>
        {onDeleted && <ReportDeletion reading={reading} onDeleted={onDeleted} />}
      </article>
    </ReportDocumentContext>
  )
}

export function ResearchReportBackButton({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation()
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={ArrowLeft}
      label={t('deconstruction.previous')}
      onClick={onBack}
    />
  )
}

/**
 * Shows the facts in the masthead. The general label is dropped when the report is named
 * elsewhere, which the parent infers from the absence of a way back.
 */
function ReportFacts({ report, isNamed }: { report: ResearchReport; isNamed: boolean }) {
  const { t, lang } = useTranslation()
  const { title, bookTitle, language, publishedAt, createdAt, sourceUrl } = report
  // Undefined when the title says no more than the name of the book, and then left out.
  const angle = reportAngle(title, bookTitle)
  // The date of publication wins over that of creation. Whichever is used must be a valid date,
  // since toISOString throws on an invalid one.
  const date = new Date(publishedAt ?? createdAt)
  // Only http and https become a link. An address that does not parse gives null and so an empty
  // protocol, which fails the test just as "file:" does.
  const source = sourceUrl && /^https?:$/.test(URL.parse(sourceUrl)?.protocol ?? '') ? sourceUrl : undefined
  return (
    <p className="report-facts">
      {!isNamed && <span>{t('reportReader.label')}</span>}
      {angle && <span lang={language}>{angle}</span>}
      <time dateTime={date.toISOString()}>{date.toLocaleDateString(lang, { dateStyle: 'medium' })}</time>
      {source && (
        <a href={source} target="_blank" rel="noopener noreferrer">
          {t('rankings.source')} ↗
        </a>
      )}
    </p>
  )
}

interface NotesButtonProps {
  reading: ReportReading
  isOpen: boolean
  onPress: () => void
}

function NotesButton({ reading, isOpen, onPress }: NotesButtonProps) {
  const { t } = useTranslation()
  // A count of 0 turns into undefined and is filtered out, so the label is the bare word; with 3
  // notes " · 3" follows it.
  const count = useNoteCount(reading)
  return (
    <Button
      variant="secondary"
      size="sm"
      icon={StickyNote}
      label={[t('reportReader.notes'), count || undefined].filter(Boolean).join(' · ')}
      aria-expanded={isOpen}
      onClick={onPress}
    />
  )
}
