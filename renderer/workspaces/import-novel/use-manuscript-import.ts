import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import {
  CHAPTER_TITLE_MAX_CHARS,
  type ImportChapterEdit,
  type ImportPreviewChapter,
  type ManuscriptSource,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import {
  type MessageKey,
  quillVane,
  readManuscript,
  type ReadManuscript,
  useTranslation,
} from '../../shell/index.ts'
import { importFailureKey } from './import-failure.ts'
import { createManuscriptSender } from './sent-manuscript.ts'

/** Whoever is writing a pattern gets a preview when they pause. */
const PREVIEW_DELAY_MS = 400

/** What decides how the manuscript divides. A new object whenever one of these changes. */
interface Division {
  source: ManuscriptSource
  terms: { language: ProjectLanguage; patternSource?: string }
}

const nameOf = (file: File) => file.name.replace(/\.(txt|md|docx)$/i, '')

type Phase = 'idle' | 'reading' | 'previewing' | 'committing'

/** From the picked file to the novel. `onImported` gets the novel's id. */
export function useManuscriptImport(onImported: (projectId: string) => void) {
  const { lang } = useTranslation()
  const [file, setFile] = useState<File>()
  const [manuscript, setManuscript] = useState<ReadManuscript>()
  const [title, setTitle] = useState('')
  const [language, setLanguage] = useState<ProjectLanguage>(lang)
  const [patternSource, setPatternSource] = useState('')
  const [preview, setPreview] = useState<{ division: Division; chapters: ImportPreviewChapter[] }>()
  const [edits, setEdits] = useState<ImportChapterEdit[]>([])
  const [phase, setPhase] = useState<Phase>('idle')
  const [error, setError] = useState<MessageKey>()
  const [sender] = useState(createManuscriptSender)
  const isCommitting = useRef(false)
  /** Counts the readings of files; once the dialog is closed no answer belongs to any of them. */
  const latestReading = useRef(0)
  useEffect(
    () => () => {
      latestReading.current++
    },
    [],
  )

  const updateChapter = useCallback((index: number, change: Partial<ImportChapterEdit>) => {
    setEdits((known) => known.map((edit, at) => (at === index ? { ...edit, ...change } : edit)))
  }, [])

  const source = manuscript?.source
  const division = useMemo<Division | undefined>(() => {
    if (!source) return undefined
    const hasPattern = source.format === 'txt' && patternSource !== ''
    return { source, terms: { language, ...(hasPattern && { patternSource }) } }
  }, [source, language, patternSource])

  const dropPreview = () => {
    setPreview(undefined)
    setEdits([])
    setError(undefined)
  }

  const read = async (picked: File, writtenIn: ProjectLanguage) => {
    const reading = ++latestReading.current
    dropPreview()
    setManuscript(undefined)
    setPhase('reading')
    try {
      const found = await readManuscript(picked, writtenIn)
      if (reading !== latestReading.current) return
      setManuscript(found)
      setPhase('previewing')
    } catch (failure) {
      if (reading !== latestReading.current) return
      setError(importFailureKey(failure, 'import.dialog.readFailed'))
      setPhase('idle')
    }
  }

  useEffect(() => {
    if (!division) return undefined
    let isWanted = true
    const load = async () => {
      setPhase('previewing')
      const { source: sent, terms } = division
      try {
        const { sourceId, chapters } = await sender.send(
          sent,
          (held) => quillVane.importPreview({ ...held, ...terms }),
          () => isWanted,
        )
        if (!isWanted) return
        sender.noteHeld(sent, sourceId)
        setPreview({ division, chapters })
        const book = chapters[0]?.book
        // It knows better than its file, but not than its author.
        if (book) setTitle((known) => (file && known === nameOf(file) ? book : known))
        setEdits(
          chapters.map(({ title: found, isTitlePage = false }) => ({
            title: found,
            mergeWithPrevious: false,
            isLeftOut: isTitlePage,
          })),
        )
      } catch (failure) {
        if (!isWanted) return
        setPreview(undefined)
        setError(importFailureKey(failure, 'import.dialog.previewFailed'))
      }
      setPhase('idle')
    }
    const timer = setTimeout(() => void load(), PREVIEW_DELAY_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [division, sender, file])

  const untitled = edits.findIndex(
    ({ title: given, isLeftOut }) =>
      !isLeftOut && (given.trim() === '' || given.trim().length > CHAPTER_TITLE_MAX_CHARS),
  )
  const isDivided = preview !== undefined && preview.division === division

  const commit = async () => {
    if (!isDivided || phase !== 'idle' || isCommitting.current) return
    isCommitting.current = true
    const reading = latestReading.current
    const isOpen = () => reading === latestReading.current
    setPhase('committing')
    setError(undefined)
    const { source: sent, terms } = preview.division
    const novel = { ...terms, title: title.trim(), chapterEdits: edits }
    try {
      const { projectId } = await sender.send(
        sent,
        (held) => quillVane.importCommit({ ...held, ...novel }),
        isOpen,
      )
      // Until the owner closes the dialog there is nothing more to do in it.
      if (isOpen()) onImported(projectId)
    } catch (failure) {
      if (isOpen()) {
        setError(importFailureKey(failure, 'import.dialog.error'))
        setPhase('idle')
      }
    } finally {
      isCommitting.current = false
    }
  }

  return {
    file,
    manuscript,
    title,
    setTitle,
    language,
    changeLanguage: (chosen: ProjectLanguage) => {
      if (chosen === language) return
      setLanguage(chosen)
      // What was guessed for one language may be rubbish in another, and what was none may be a text.
      if (file && (!manuscript || manuscript.encoding)) void read(file, chosen)
      else dropPreview()
    },
    patternSource,
    changePattern: (pattern: string) => {
      if (pattern === patternSource) return
      dropPreview()
      setPatternSource(pattern)
    },
    chapters: preview?.chapters ?? [],
    edits,
    updateChapter,
    /** The place of the first chapter without a usable title, or -1. */
    untitled,
    phase,
    error,
    /** Its chapters are known, or there is nothing from which they could be. */
    isSettled: phase === 'idle' && (isDivided || file === undefined || error !== undefined),
    selectFile: (picked: File) => {
      setFile(picked)
      setTitle(nameOf(picked))
      void read(picked, language)
    },
    commit,
  }
}
