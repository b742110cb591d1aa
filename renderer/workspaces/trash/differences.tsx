/*
 * Shows the changed paragraphs of two texts, each as a pair of lines with one for either computer.
 * A single comparison from useProseRows serves both lines: it takes mine as the starting text, so
 * what it marks as removed is found only in mine, and what it marks as added only in theirs.
 */
import { Cloud, Monitor } from 'lucide-react'
import { Heading, Icon, VisuallyHidden } from '../../kit/index.ts'
import { excerptOf, PROSE_PARAGRAPH, useProseRows, useTranslation } from '../../shell/index.ts'

/**
 * The order matches the arguments of useProseRows below. Swapping those alone would put the words
 * of one computer beside the icon of the other.
 */
const SIDES = [
  { labelKey: 'trash.mine', icon: Monitor, own: 'removed', other: 'added' },
  { labelKey: 'trash.theirs', icon: Cloud, own: 'added', other: 'removed' },
] as const

/** Where two texts differ, paragraph by paragraph. Neither is the older one, so nothing is struck out: what only one has is underlined. */
export function Differences({ mine, theirs }: { mine: string; theirs: string }) {
  const { t } = useTranslation()
  // Until there are rows this is an empty list, and the heading counts 0.
  const changed = useProseRows(mine, theirs)?.filter((row) => row.changed) ?? []
  return (
    <section className="flex flex-col gap-1">
      <Heading level={4} accessibilityLevel={4}>
        {t('trash.differences', { count: changed.length })}
      </Heading>
      <ul>
        {changed.map(({ id, segments, isBlank }) => (
          <li key={id} className="border-b border-(--color-border) py-2.5">
            {SIDES.map(({ labelKey, icon, own, other }) => {
              // Leaves out what only the other side has. If "red" is marked removed, "blue" added
              // and " door" neither, mine reads "red door" with "red" underlined, and theirs "blue
              // door" with "blue" underlined. A side with nothing left gets a dash.
              const said = excerptOf(segments).filter((segment) => !segment[other])
              return (
                <div key={own} className="flex gap-2">
                  <span className="flex h-6 shrink-0 items-center text-(--color-icon-secondary)">
                    <Icon icon={icon} size="sm" />
                    <VisuallyHidden>{t(labelKey)}</VisuallyHidden>
                  </span>
                  <p className={PROSE_PARAGRAPH}>
                    {said.length === 0 && <span className="text-(--color-text-secondary)">–</span>}
                    {said.map((segment, at) =>
                      segment[own] ? (
                        <span
                          key={at}
                          className="underline decoration-(--color-success) decoration-[1.5px] underline-offset-[5px]"
                        >
                          {isBlank ? t('editor.proseDiff.blankLine') : segment.value}
                        </span>
                      ) : (
                        segment.value
                      ),
                    )}
                  </p>
                </div>
              )
            })}
          </li>
        ))}
      </ul>
    </section>
  )
}
