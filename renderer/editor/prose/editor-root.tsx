import { type InitialConfigType, LexicalComposer } from '@lexical/react/LexicalComposer'
import { type ReactNode, useMemo } from 'react'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { onEditorError } from '../binding/bind-document.ts'

interface ChapterEditorRootProps {
  namespace: string
  /** Null for an editor whose text comes from a document that is bound to it. */
  editorState: InitialConfigType['editorState']
  editable?: boolean
  children: ReactNode
}

/** An editor of chapters: what it can hold, and how its blocks look. */
export function ChapterEditorRoot({
  namespace,
  editorState,
  editable = false,
  children,
}: ChapterEditorRootProps) {
  const config = useMemo(
    (): InitialConfigType => ({
      namespace,
      editorState,
      editable,
      nodes: CHAPTER_YJS_NODES,
      theme: {
        // The page sets its own paragraphs and headings in the interface's face; here the paper decides.
        paragraph: 'mb-[0.6em] [font:inherit]',
        heading: { h1: `mt-[1.2em] mb-[0.6em] text-[1.375em] ${FACE}`, h2: HEADING, h3: HEADING },
        list: { ul: 'mb-[0.6em] list-disc ps-[1.5em]', ol: 'mb-[0.6em] list-decimal ps-[1.5em]' },
      },
      onError: onEditorError,
    }),
    [namespace, editorState, editable],
  )
  return <LexicalComposer initialConfig={config}>{children}</LexicalComposer>
}

const FACE = '[font-family:inherit] leading-[inherit] font-semibold'
const HEADING = `mt-[1em] mb-[0.6em] text-[1.125em] ${FACE}`
