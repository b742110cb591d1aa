/*
 * Draws the gallery page: a header with three selects, and below it the kit's sections. What is
 * shown follows from the view held by useView, which the selects change, and the theme, the locale
 * and the list of sections are derived from it on each render. The first paint holds one section
 * at most; an effect then widens the list to the rest.
 */
import * as stylex from '@stylexjs/stylex'
import { startTransition, useEffect, useState } from 'react'
import { productTheme, Theme, UiEnvironment } from '../kit/index.ts'
import { color, layout, radius, spacing, text } from '../kit/tokens.stylex.ts'
import { sections } from './sections.ts'
import { LOCALES, SCHEMES, useView } from './view.ts'

/** Every component of the kit in every state, one section per folder, in each colour scheme and language. */
export function Gallery() {
  const [view, change] = useView()
  // Without a chosen name all sections stay. A name that matches none gives an empty list, not the
  // full one.
  const chosen = view.section ? sections.filter(({ name }) => name === view.section) : sections
  // The first section is drawn at once; those below the window follow when it stands.
  const [isWhole, setIsWhole] = useState(false)
  // Effects run after the first commit, so one section already stands when the rest is asked for.
  // As a transition the larger render can be interrupted, and main stays aria-busy until it is
  // done.
  useEffect(() => startTransition(() => setIsWhole(true)), [])
  const shown = isWhole ? chosen : chosen.slice(0, 1)

  // The html element lies outside what React renders here, so its language has to be set by hand
  // whenever the locale changes.
  useEffect(() => {
    document.documentElement.lang = view.locale
  }, [view.locale])

  // The select needs a string, so "all" stands for no section and is turned back into undefined on
  // the way out. The translate function returns its key unchanged.
  return (
    <Theme theme={productTheme} mode={view.scheme}>
      <UiEnvironment locale={view.locale} translate={(key) => key}>
        <header {...stylex.props(styles.header)}>
          <h1 {...stylex.props(styles.name)}>Larkspindle kit</h1>
          <Choice
            label="Section"
            value={view.section ?? 'all'}
            options={['all', ...sections.map(({ name }) => name)]}
            onChange={(section) => change({ section: section === 'all' ? undefined : section })}
          />
          <Choice
            label="Scheme"
            value={view.scheme}
            options={SCHEMES}
            onChange={(scheme) => change({ scheme })}
          />
          <Choice
            label="Language"
            value={view.locale}
            options={LOCALES}
            onChange={(locale) => change({ locale })}
          />
        </header>
        <main aria-busy={!isWhole} {...stylex.props(styles.sheet)}>
          {shown.map(({ name, title, Section }) => (
            <section key={name} id={name} aria-labelledby={`${name}-title`} {...stylex.props(styles.section)}>
              <h2 id={`${name}-title`} {...stylex.props(styles.title)}>
                {title}
              </h2>
              <Section />
            </section>
          ))}
        </main>
      </UiEnvironment>
    </Theme>
  )
}

/**
 * A labelled select whose options keep their literal type, so each onChange above receives a
 * scheme or a locale and not just a string.
 */
function Choice<Option extends string>(props: {
  label: string
  value: Option
  options: readonly Option[]
  onChange: (option: Option) => void
}) {
  return (
    <label {...stylex.props(styles.choice)}>
      {props.label}
      <select
        value={props.value}
        onChange={(event) => {
          // The DOM gives back a plain string. Looking it up among the options yields a value of
          // type Option without a cast, and a string that is not among them is ignored.
          const chosen = props.options.find((option) => option === event.target.value)
          if (chosen) props.onChange(chosen)
        }}
        {...stylex.props(styles.select)}
      >
        {props.options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
    </label>
  )
}

const styles = stylex.create({
  header: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[4],
    paddingBlock: spacing[2],
    paddingInline: spacing[6],
  },
  name: { marginInlineEnd: 'auto', fontSize: text.heading4Size, fontWeight: text.heading4Weight },
  choice: { display: 'flex', alignItems: 'center', gap: spacing[2], color: color.textSecondary },
  select: {
    height: spacing[7],
    paddingInline: spacing[1],
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.borderEmphasized,
    borderRadius: radius.element,
    backgroundColor: color.backgroundSurface,
    color: color.textPrimary,
  },
  sheet: { paddingInline: spacing[8], paddingBlock: spacing[8], backgroundColor: color.backgroundSurface },
  section: { paddingBlockEnd: spacing[12] },
  title: {
    marginBlockEnd: spacing[4],
    fontSize: text.heading1Size,
    lineHeight: text.heading1Leading,
    fontWeight: text.heading1Weight,
  },
})
