/*
 * Draws the settings of one novel as a list of sections beside the body of the open one. What is
 * open comes from two sources that end in one state: a click in the list, and a wish that the
 * guide holds for this project. Both store only an id, and the section is looked up in
 * `NOVEL_SETTINGS_SECTIONS` at each drawing.
 */
import { useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Icon } from '../../../kit/index.ts'
import { useGuideViewIntent, useTranslation } from '../../../shell/index.ts'
import { NOVEL_SETTINGS_SECTIONS } from './sections.ts'

/** What holds for one novel alone: its sections, and the open one beside them. */
export function NovelSettings({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const asked = useGuideViewIntent(project.id, 'settingsSection')
  const [chosen, setChosen] = useState<string>()
  // The wish is there for one drawing only, and may come again for the same section.
  const [seen, setSeen] = useState<string>()
  // Setting state while drawing makes React draw again at once, before the old section is painted,
  // and `seen` ends the loop. When 'memory' is asked for, it is chosen; when the wish goes back to
  // undefined, only `seen` follows, so 'memory' asked for once more counts as new.
  if (asked !== seen) {
    setSeen(asked)
    if (asked !== undefined) setChosen(asked)
  }
  // With nothing chosen yet, or an id that no section has, the first one opens. The tuple type of
  // the table makes sure that there is a first.
  const open = NOVEL_SETTINGS_SECTIONS.find(({ id }) => id === chosen) ?? NOVEL_SETTINGS_SECTIONS[0]
  const { view: Section } = open
  return (
    <div className="@container min-h-0 grow bg-(--color-background-surface)">
      <div className="flex h-full flex-col gap-x-10 gap-y-4 ps-[max(2rem,calc(50%-36.5rem))] pe-8 pt-6 @min-[680px]:flex-row">
        <nav aria-label={t('novel.settings.label')} className="-ms-2 shrink-0 @min-[680px]:w-48">
          <ul className="flex flex-wrap @min-[680px]:flex-col">
            {NOVEL_SETTINGS_SECTIONS.map(({ id, labelKey, icon }) => (
              <li key={id}>
                <button
                  type="button"
                  aria-current={id === open.id ? 'page' : undefined}
                  onClick={() => setChosen(id)}
                  className="group flex h-8 w-full items-center gap-2 rounded-(--radius-element) px-2 text-start -outline-offset-2 hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted) aria-[current]:font-medium"
                >
                  <Icon
                    icon={icon}
                    className="shrink-0 text-(--color-icon-secondary) group-aria-[current]:text-(--color-icon-accent)"
                  />
                  {t(labelKey)}
                </button>
              </li>
            ))}
          </ul>
        </nav>
        <div
          key={open.id}
          className="@container min-h-0 min-w-0 max-w-180 grow overflow-y-auto pb-16 [scrollbar-gutter:stable]"
        >
          <Section project={project} />
        </div>
      </div>
    </div>
  )
}
