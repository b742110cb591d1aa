/*
 * Draws the source of a diagram in an effect and shows the SVG once it is there. Until then the
 * figure says that it loads and carries the `DRAWING` attribute; after a failure it shows the
 * source as text. Each result is stored with the source it belongs to, so a late or outdated one
 * is not taken for the present one.
 */
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '../../../../shell/index.ts'
import { DRAWING } from '../use-reading-position.ts'
import { drawDiagram } from './diagram-engine.ts'

/** A drawing of what a code block says, or its text where that can't be drawn. */
export function ReportDiagram({ source }: { source: string }) {
  const { t } = useTranslation()
  const figure = useRef<HTMLElement>(null)
  const [drawing, setDrawing] = useState<{ source: string; svg: string | undefined }>()
  useEffect(() => {
    const { current } = figure
    if (!current) return
    let isWanted = true
    const scratch = document.createElement('div')
    scratch.className = 'report-diagram-scratch'
    current.append(scratch)
    drawDiagram(source, scratch)
      .catch(() => undefined)
      .then((svg) => {
        // Runs after success and failure alike, since a failure has become an undefined `svg` by
        // now. Storing that ends the loading state and brings up the text.
        scratch.remove()
        if (isWanted) setDrawing({ source, svg })
      })
      .catch(() => {})
    return () => {
      isWanted = false
      scratch.remove()
    }
  }, [source])
  // When the source changes, the old drawing is dropped in that very render, before the effect
  // starts the new one.
  const drawn = drawing?.source === source ? drawing : undefined
  return (
    <figure ref={figure} className="report-diagram" {...(!drawn && { [DRAWING]: '' })}>
      {drawn?.svg ? (
        <div
          role="img"
          tabIndex={0}
          aria-label={t('reportReader.diagram')}
          // The engine has cleaned it. It calls itself a picture, too, but has no name.
          dangerouslySetInnerHTML={{ __html: drawn.svg.replace('role="img"', 'aria-hidden="true"') }}
        />
      ) : (
        <>
          <figcaption role="status">
            {t(drawn ? 'reportReader.diagramFallback' : 'common.loading')}
          </figcaption>
          {drawn && <pre>{source}</pre>}
        </>
      )}
    </figure>
  )
}
