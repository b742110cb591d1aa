/*
 * Displays the theme's tokens as they resolve in the page: colours, type sizes, corners, shadows
 * and motion. Colour names are picked from tokenDefaults by pattern through tokensLike and painted
 * by Swatches or the badge row as CSS variables, so a new token with a fitting name turns up by
 * itself. The last two groups nest a second theme and a dark part inside the page, where the same
 * styles take on other values.
 */
import * as stylex from '@stylexjs/stylex'
import { useState, type ReactNode } from 'react'
import {
  Button,
  defineTheme,
  Spinner,
  Theme,
  ThemeProvider,
  tokenDefaults,
  type TokenName,
} from '../../kit/index.ts'
import { color, duration, font, layout, radius, shadow, spacing, text } from '../../kit/tokens.stylex.ts'

export const title = 'Theme'

export function Section() {
  // The initializer function runs once per mount, so the theme keeps its identity over later
  // renders. No setter is taken, as the theme doesn't change. It supplies an accent and a neutral
  // style, plus a fixed width for the spinner shown in that group.
  const [sage] = useState(() =>
    defineTheme({
      name: 'sage',
      color: { accent: '#4E7C4F', neutralStyle: 'warm' },
      components: { spinner: { base: { width: '20px' } } },
    }),
  )
  // The patterns for surfaces, text and badges end in $, so they accept exact names only. The one
  // for ink and status doesn't, and so also takes longer names with the same beginning. Each badge
  // derives its background from its text token: replace changes the first "text", turning
  // --color-text-blue into --color-background-blue, so a colour needs both tokens.
  return (
    <div {...stylex.props(styles.groups)}>
      <Group name="Surfaces">
        <Swatches
          names={tokensLike(/^--color-background-(body|surface|card|popover|inverted|muted|gray|raised)$/)}
        />
      </Group>
      <Group name="Text and icons">
        <Swatches names={tokensLike(/^--color-(text|icon)-(primary|secondary|disabled|accent|inverted)$/)} />
      </Group>
      <Group name="Ink, lines and status">
        <Swatches
          names={tokensLike(/^--color-(accent|neutral|border|error|warning|success|track|skeleton)/)}
        />
      </Group>
      <Group name="Badges">
        <div {...stylex.props(styles.row)}>
          {tokensLike(/^--color-text-(blue|cyan|green|orange|pink|purple|red|teal|yellow)$/).map((name) => (
            <span
              key={name}
              {...stylex.props(styles.badge)}
              style={{ color: `var(${name})`, background: `var(${name.replace('text', 'background')})` }}
            >
              {name.replace('--color-text-', '')}
            </span>
          ))}
        </div>
      </Group>
      <Group name="Type">
        <div>
          {(['5xl', '4xl', '3xl', '2xl', 'xl', 'lg', 'base', 'sm'] as const).map((size) => (
            <p key={size} style={{ fontSize: `var(--font-size-${size})`, lineHeight: 1.4 }}>
              潮间带来信 <span className="manuscript">潮间带来信，“灯塔” Letters</span>
            </p>
          ))}
        </div>
      </Group>
      <Group name="Corners and shadows">
        <div {...stylex.props(styles.row)}>
          <div {...stylex.props(styles.sample, styles.inner)}>inner</div>
          <div {...stylex.props(styles.sample, styles.element)}>element</div>
          <div {...stylex.props(styles.sample, styles.container)}>container</div>
          <div {...stylex.props(styles.sample, styles.page)}>page</div>
        </div>
      </Group>
      <Group name="Motion (point at a bar)">
        <div>
          <div {...stylex.props(styles.bar, styles.fast)} />
          <div {...stylex.props(styles.bar, styles.medium)} />
          <div {...stylex.props(styles.bar, styles.slow)} />
        </div>
      </Group>
      <Group name="A theme inside the theme, from one accent">
        <Theme theme={sage}>
          <div {...stylex.props(styles.nested)}>
            <span {...stylex.props(styles.accentFill)}>Accent</span>
            <span {...stylex.props(styles.accentText)}>Accent text</span>
            <span {...stylex.props(styles.note)}>Secondary text</span>
            <Spinner />
          </div>
        </Theme>
      </Group>
      <Group name="A part that is always dark">
        <ThemeProvider theme="dark">
          <div {...stylex.props(styles.nested)}>
            <Button variant="primary" label="Read the report" />
            <span {...stylex.props(styles.note)}>Secondary text</span>
          </div>
        </ThemeProvider>
      </Group>
    </div>
  )
}

/**
 * Object.keys is typed as plain strings, hence the cast. The result follows the order of
 * tokenDefaults, not the order of the alternatives in the pattern, and is empty if nothing
 * matches. Patterns should not carry the g flag: test would then remember its position between
 * names and could skip some that match.
 */
function tokensLike(pattern: RegExp): TokenName[] {
  return (Object.keys(tokenDefaults) as TokenName[]).filter((name) => pattern.test(name))
}

/**
 * Adds the heading and leaves the layout to its children, so each group brings its own list or
 * row.
 */
function Group({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <h3 {...stylex.props(styles.groupName)}>{name}</h3>
      {children}
    </div>
  )
}

/**
 * The background is an inline style because the token's name is known only at run time, while
 * StyleX wants its styles fixed at build time. The caption drops the common prefix:
 * --color-text-primary is shown as "text-primary".
 */
function Swatches({ names }: { names: readonly TokenName[] }) {
  return (
    <ul {...stylex.props(styles.swatches)}>
      {names.map((name) => (
        <li key={name} {...stylex.props(styles.swatch)}>
          <span {...stylex.props(styles.color)} style={{ background: `var(${name})` }} />
          {name.replace('--color-', '')}
        </li>
      ))}
    </ul>
  )
}

/**
 * Order matters where two styles are combined, because in stylex.props the later one wins: page
 * follows sample and so replaces its medium shadow with the high one. The three bars share the
 * hover width and its transition and differ only in duration, which lets their speeds be compared.
 * The nested style paints its own background from a token, so the inner theme shows its surface as
 * well as its text. The entry named color is the swatch's chip, not the imported color tokens.
 */
const styles = stylex.create({
  groups: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(360px, 1fr))',
    columnGap: spacing[10],
    rowGap: spacing[8],
  },
  groupName: {
    marginBlockEnd: spacing[3],
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    fontWeight: text.supportingWeight,
    color: color.textSecondary,
  },
  row: { display: 'flex', flexWrap: 'wrap', gap: spacing[2] },
  swatches: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: spacing[2] },
  swatch: { display: 'flex', alignItems: 'center', gap: spacing[2] },
  color: {
    width: spacing[8],
    height: spacing[6],
    borderRadius: radius.inner,
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.border,
  },
  badge: {
    paddingInline: spacing[2],
    borderRadius: radius.full,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    fontWeight: font.weightMedium,
  },
  sample: {
    paddingInline: spacing[4],
    paddingBlock: spacing[3],
    backgroundColor: color.backgroundPopover,
    boxShadow: shadow.med,
  },
  inner: { borderRadius: radius.inner },
  element: { borderRadius: radius.element },
  container: { borderRadius: radius.container },
  page: { borderRadius: radius.page, boxShadow: shadow.high },
  bar: {
    width: { default: spacing[12], ':hover': '100%' },
    height: spacing[4],
    marginBlockEnd: spacing[2],
    borderRadius: radius.inner,
    backgroundColor: color.accent,
    transitionProperty: 'width',
    transitionTimingFunction: layout.easeStandard,
  },
  fast: { transitionDuration: duration.fast },
  medium: { transitionDuration: duration.medium },
  slow: { transitionDuration: duration.slow },
  nested: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[4],
    padding: spacing[4],
    borderRadius: radius.container,
    backgroundColor: color.backgroundBody,
  },
  accentFill: {
    paddingInline: spacing[3],
    paddingBlock: spacing[1],
    borderRadius: radius.element,
    backgroundColor: color.accent,
    color: color.onAccent,
  },
  accentText: { color: color.textAccent },
  note: { color: color.textSecondary },
})
