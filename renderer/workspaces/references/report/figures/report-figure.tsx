/*
 * Frames a figure with its title, legend and note, and can add a table of the same values for
 * screen readers. React renders that table with nothing but its caption; an effect then fills in
 * the rows through the DOM, one step of a generator at a time.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { drawAside } from '../../../../shell/index.ts'

interface FigureTable {
  head: readonly string[]
  rows: readonly (readonly (string | number)[])[]
}

interface ReportFigureProps {
  title: string
  legend?: ReactNode
  note?: ReactNode
  /** The same for those who read by ear. */
  table?: FigureTable
  className?: string
  children: ReactNode
}

export function ReportFigure({ title, legend, note, table, className, children }: ReportFigureProps) {
  return (
    <figure className={className ? `report-figure ${className}` : 'report-figure'}>
      <figcaption>
        <span>{title}</span>
        {legend && <span className="report-legend">{legend}</span>}
      </figcaption>
      {children}
      {note && <p className="report-supporting mt-1">{note}</p>}
      {table && <FigureValues title={title} table={table} />}
    </figure>
  )
}

/** Never seen, and so never laid out. A long book has tens of thousands of values: they follow the figure, a row at a time. */
function FigureValues({ title, table }: { title: string; table: FigureTable }) {
  const element = useRef<HTMLTableElement>(null)
  useEffect(() => {
    const rows = writeRows(element.current!, table)
    const writeNext = () => {
      // Each step replaces `stop`, so the cleanup cancels the step that is pending now. The
      // callback has to run after drawAside has returned, as `stop` is not initialised before
      // that.
      if (!rows.next().done) stop = drawAside(writeNext)
    }
    let stop = drawAside(writeNext)
    return () => stop()
  }, [table])
  return (
    <div className="report-figure-table">
      <table ref={element}>
        <caption>{title}</caption>
      </table>
    </div>
  )
}

function* writeRows(element: HTMLTableElement, { head, rows }: FigureTable): Generator<void, void> {
  const heading = (name: string | number, scope: string) => {
    const cell = document.createElement('th')
    cell.scope = scope
    cell.textContent = String(name)
    return cell
  }
  // Clears what an earlier table left, even if half written, and leaves React's caption alone.
  element.tHead?.remove()
  while (element.tBodies[0]) element.tBodies[0].remove()
  element
    .createTHead()
    .insertRow()
    .append(...head.map((name) => heading(name, 'col')))
  const body = element.createTBody()
  for (const [name = '', ...values] of rows) {
    // Pauses before each row. The first step writes the headings alone, so three rows take four
    // steps.
    yield
    const row = body.insertRow()
    row.append(heading(name, 'row'))
    for (const value of values) row.insertCell().textContent = String(value)
  }
}
