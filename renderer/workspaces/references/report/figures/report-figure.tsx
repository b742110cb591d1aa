import type { ReactNode } from 'react'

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
      {table && (
        // Never seen, and so never laid out: of a long book that would take a second.
        <div className="report-figure-table">
          <table>
            <caption>{title}</caption>
            <thead>
              <tr>
                {table.head.map((name, at) => (
                  <th key={at} scope="col">
                    {name}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {table.rows.map(([name, ...values], row) => (
                <tr key={row}>
                  <th scope="row">{name}</th>
                  {values.map((value, at) => (
                    <td key={at}>{value}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </figure>
  )
}
