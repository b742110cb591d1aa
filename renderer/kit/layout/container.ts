/*
 * Builds the padding styles of cards, sections and dialogs. Paddings are not written straight onto
 * the element: they go into `--container-padding-*` variables, from which the base style pads, and
 * into `--layout-padding-*` variables for what lies inside. The values come either from a spacing
 * step or from a chain of theme variables that ends at a default. Overrides for single edges set
 * the same container variables again, so they must come after the container's styles in the list
 * given to StyleX, where the last one wins.
 */
import * as stylex from '@stylexjs/stylex'
import type { KitStyles } from '../hooks/merge-props.ts'
import { spacingVar, type SpacingStep } from './spacing.ts'

/** A spacing step as a padding token: "spacing4", "spacing0-5". */
type PaddingToken = `spacing${string}`
/**
 * Also the key into `themeDefaults`, so a new kind needs an entry there.
 */
type ContainerKind = 'card' | 'section' | 'dialog'

interface ContainerOptions {
  padding?: PaddingToken
  paddingOuterX?: PaddingToken
  paddingOuterY?: PaddingToken
  paddingInnerX?: PaddingToken
  paddingInnerY?: PaddingToken
  /** Takes every padding from the theme's variables of this kind, whatever the other paddings say. */
  useThemeDefault?: ContainerKind
  maxHeight?: string
}

/**
 * A dot cannot stand unescaped in the name of a custom property, so step 0.5 becomes "spacing0-5",
 * which `tokenVar` turns into `var(--spacing-0-5)`.
 */
function paddingToken(step: SpacingStep): PaddingToken {
  return `spacing${String(step).replace('.', '-')}`
}

/**
 * The chains go from the narrowest setting to the widest. The start edge of a card looks for its
 * own variable, then the inline one, then the padding of the whole card, and ends at
 * `--spacing-4`.
 */
const cardX = 'var(--velmor-card-padding-inline, var(--velmor-card-padding, var(--spacing-4)))'
const cardStart = `var(--velmor-card-padding-inline-start, ${cardX})`
const cardEnd = `var(--velmor-card-padding-inline-end, ${cardX})`
/**
 * There is no variable for the block axis as a whole: the top and bottom edges fall straight back
 * to the padding of all sides.
 */
const cardY = 'var(--velmor-card-padding, var(--spacing-4))'
const cardTop = `var(--velmor-card-padding-block-start, ${cardY})`
const cardBottom = `var(--velmor-card-padding-block-end, ${cardY})`

const dialogX = 'var(--velmor-dialog-padding-inline, var(--velmor-dialog-padding, var(--spacing-4)))'
const dialogStart = `var(--velmor-dialog-padding-inline-start, ${dialogX})`
const dialogEnd = `var(--velmor-dialog-padding-inline-end, ${dialogX})`
const dialogY = 'var(--velmor-dialog-padding, var(--spacing-4))'
const dialogTop = `var(--velmor-dialog-padding-block-start, ${dialogY})`
const dialogBottom = `var(--velmor-dialog-padding-block-end, ${dialogY})`

// Sections inside an explicitly padded section take its padding, unless the theme pads an edge or an axis.
const sectionY = 'var(--_section-padding-propagated, var(--velmor-section-padding, var(--spacing-4)))'
/**
 * Falls back to the block chain and not to the plain section padding, so that a propagated padding
 * reaches the inline edges too. Where `--_section-padding-propagated` is set to `initial`, as the
 * overlay text reset does, the chain goes on to the theme.
 */
const sectionX = `var(--velmor-section-padding-inline, ${sectionY})`
const sectionStart = `var(--velmor-section-padding-inline-start, ${sectionX})`
const sectionEnd = `var(--velmor-section-padding-inline-end, ${sectionX})`
const sectionTop = `var(--velmor-section-padding-block-start, ${sectionY})`
const sectionBottom = `var(--velmor-section-padding-block-end, ${sectionY})`

/**
 * Custom properties inherit, so the base sets `--container-max-height` to `none` again; otherwise
 * a container inside a limited one would take over its limit.
 */
const styles = stylex.create({
  base: {
    '--container-max-height': 'none',
    maxHeight: 'var(--container-max-height)',
    paddingInlineStart: 'var(--container-padding-inline-start)',
    paddingInlineEnd: 'var(--container-padding-inline-end)',
    paddingBlockStart: 'var(--container-padding-block-start)',
    paddingBlockEnd: 'var(--container-padding-block-end)',
  },
  outer: (x: string, y: string) => ({
    '--container-padding-inline-start': x,
    '--container-padding-inline-end': x,
    '--container-padding-block-start': y,
    '--container-padding-block-end': y,
    '--layout-padding-outer-x': x,
    '--layout-padding-outer-y': y,
  }),
  inner: (x: string, y: string) => ({
    '--layout-padding-inner-x': x,
    '--layout-padding-inner-y': y,
  }),
  // Must come after `base` in the list, which sets the same variable to `none`.
  maxHeight: (maxHeight: string) => ({ '--container-max-height': maxHeight }),
})

/**
 * The layout variables hold one value per axis, so they take the start and top edges. A theme that
 * pads the end or the bottom differently changes the container variables alone.
 */
const themeDefaults = stylex.create({
  card: {
    '--container-padding-inline-start': cardStart,
    '--container-padding-inline-end': cardEnd,
    '--container-padding-block-start': cardTop,
    '--container-padding-block-end': cardBottom,
    '--layout-padding-outer-x': cardStart,
    '--layout-padding-outer-y': cardTop,
    '--layout-padding-inner-x': cardStart,
    '--layout-padding-inner-y': cardTop,
  },
  dialog: {
    '--container-padding-inline-start': dialogStart,
    '--container-padding-inline-end': dialogEnd,
    '--container-padding-block-start': dialogTop,
    '--container-padding-block-end': dialogBottom,
    '--layout-padding-outer-x': dialogStart,
    '--layout-padding-outer-y': dialogTop,
    '--layout-padding-inner-x': dialogStart,
    '--layout-padding-inner-y': dialogTop,
  },
  section: {
    '--container-padding-inline-start': sectionStart,
    '--container-padding-inline-end': sectionEnd,
    '--container-padding-block-start': sectionTop,
    '--container-padding-block-end': sectionBottom,
    '--layout-padding-outer-x': sectionStart,
    '--layout-padding-outer-y': sectionTop,
    '--layout-padding-inner-x': sectionStart,
    '--layout-padding-inner-y': sectionTop,
  },
})

const tokenVar = (token: PaddingToken) => `var(--spacing-${token.slice('spacing'.length)})`

/**
 * The styles of a surface with padding. It publishes the padding that it applies, so that children which must
 * reach its edges can take the same amount back.
 */
export function container({
  padding = 'spacing4',
  paddingOuterX = padding,
  paddingOuterY = padding,
  paddingInnerX = padding,
  paddingInnerY = padding,
  useThemeDefault,
  maxHeight,
}: ContainerOptions = {}): KitStyles[] {
  // A theme default replaces both the outer and the inner styles. Otherwise each axis that is not
  // given has already taken `padding` through the parameter defaults: with `padding` "spacing2"
  // and `paddingInnerX` "spacing4", only the inner inline value differs.
  const paddings = useThemeDefault
    ? [themeDefaults[useThemeDefault]]
    : [
        styles.outer(tokenVar(paddingOuterX), tokenVar(paddingOuterY)),
        styles.inner(tokenVar(paddingInnerX), tokenVar(paddingInnerY)),
      ]
  return [styles.base, ...paddings, ...(maxHeight === undefined ? [] : [styles.maxHeight(maxHeight)])]
}

/** The same padding on all four edges: that of the step, or the theme's own without one. */
export function uniformContainer(kind: ContainerKind, step: SpacingStep | undefined): KitStyles[] {
  // Leaving the step out is not the same as passing 4: without it the theme's variables decide,
  // while a step goes past them.
  return container(step === undefined ? { useThemeDefault: kind } : { padding: paddingToken(step) })
}

/**
 * These set the container variables only; the `--layout-padding-*` values stay as the container
 * gave them.
 */
const edges = stylex.create({
  inline: (padding: string) => ({
    '--container-padding-inline-start': padding,
    '--container-padding-inline-end': padding,
  }),
  block: (padding: string) => ({
    '--container-padding-block-start': padding,
    '--container-padding-block-end': padding,
  }),
  inlineStart: (padding: string) => ({ '--container-padding-inline-start': padding }),
  inlineEnd: (padding: string) => ({ '--container-padding-inline-end': padding }),
  blockStart: (padding: string) => ({ '--container-padding-block-start': padding }),
  blockEnd: (padding: string) => ({ '--container-padding-block-end': padding }),
})

export interface EdgePaddings {
  paddingInline?: SpacingStep
  paddingBlock?: SpacingStep
  paddingInlineStart?: SpacingStep
  paddingInlineEnd?: SpacingStep
  paddingBlockStart?: SpacingStep
  paddingBlockEnd?: SpacingStep
}

/**
 * Single paddings over those of a container. They change the published variable, from which the container
 * pads itself, so that what is published is always what is applied.
 */
export function overrideEdges(paddings: EdgePaddings): KitStyles[] {
  // The axes stand before the single edges because the later style wins. With `paddingInline` 4
  // and `paddingInlineEnd` 2, the start edge gets step 4 and the end edge step 2.
  const overrides: [SpacingStep | undefined, (padding: string) => KitStyles][] = [
    [paddings.paddingInline, edges.inline],
    [paddings.paddingBlock, edges.block],
    [paddings.paddingBlockStart, edges.blockStart],
    [paddings.paddingBlockEnd, edges.blockEnd],
    [paddings.paddingInlineStart, edges.inlineStart],
    [paddings.paddingInlineEnd, edges.inlineEnd],
  ]
  // Compares with undefined and not for truthiness, so that a step of 0 would still override.
  // Edges that are not given add no style and keep the container's value.
  return overrides.flatMap(([step, style]) => (step === undefined ? [] : [style(spacingVar(step))]))
}
