/*
 * Renders one entry for each id in the English catalog: the id without its prefix, and the text
 * the translator returns for it. The catalog supplies only the ids. The list carries the locale as
 * its lang attribute, which tells browsers and screen readers the language.
 */
import * as stylex from '@stylexjs/stylex'
import { useLocale, useTranslator } from '../../kit/index.ts'
import { EN_CATALOG } from '../../kit/messages/lookup.ts'
import { color, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Messages'

/** Every text that the kit says on its own account, in the chosen language. */
export function Section() {
  const translate = useTranslator()
  const locale = useLocale()
  return (
    <dl lang={locale} {...stylex.props(styles.list)}>
      {Object.keys(EN_CATALOG).map((id) => (
        <div key={id}>
          <dt {...stylex.props(styles.id)}>{id.replace('@velmor.', '')}</dt>
          <dd>{translate(id)}</dd>
        </div>
      ))}
    </dl>
  )
}

const styles = stylex.create({
  list: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(260px, 1fr))',
    gap: spacing[3],
  },
  id: { color: color.textSecondary },
})
