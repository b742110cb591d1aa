import { useTranslation } from '../../shell/index.ts'

interface ReadRangeProps {
  from: unknown
  to: unknown
  total: unknown
}

/** Which part of a text was read, in characters. */
export function ReadRange({ from, to, total }: ReadRangeProps) {
  const { lang } = useTranslation()
  const [start, end, all] = [from, to, total].map((place) => (Number(place) || 0).toLocaleString(lang))
  return (
    <span className="shrink-0 tabular-nums">
      {start}–{end} / {all}
    </span>
  )
}
