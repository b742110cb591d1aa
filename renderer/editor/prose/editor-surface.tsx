import { ContentEditable } from '@lexical/react/LexicalContentEditable'
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary'
import { RichTextPlugin } from '@lexical/react/LexicalRichTextPlugin'
import { cn } from '../../shell/index.ts'
import { editorTypography } from './typography.ts'

interface ChapterEditorSurfaceProps {
  fontFamily: string
  fontSize: string
  label: string
  onCompositionStart?: () => void
  onCompositionEnd?: () => void
}

/** The paper on which an author writes. */
export function ChapterEditorSurface({
  fontFamily,
  fontSize,
  label,
  ...composition
}: ChapterEditorSurfaceProps) {
  const { style, className } = editorTypography(fontFamily, fontSize)
  return (
    <RichTextPlugin
      ErrorBoundary={LexicalErrorBoundary}
      contentEditable={
        <ContentEditable
          data-chapter-prose
          ariaLabel={label}
          // A chapter that cannot be written in can still be read and copied with the keyboard.
          tabIndex={0}
          spellCheck={false}
          style={style}
          className={cn(
            'mx-auto min-h-full w-[min(var(--prose-column,640px),100%-48px)] pt-5 pb-20 caret-accent outline-none select-text [text-spacing-trim:normal]',
            "[&:lang(zh)]:[--prose-marks:'Han_Marks',]",
            className,
          )}
          // The browser tells of a moved caret only with its next frame. Whoever comes back sooner would find it
          // where it was before.
          onBlur={() => document.dispatchEvent(new Event('selectionchange'))}
          {...composition}
        />
      }
    />
  )
}
