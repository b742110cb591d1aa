/*
 * Renders the kit's headings, texts, icons and spinners in their variants, without state or
 * handlers. Section maps over the constant lists for the regular cases and writes out the special
 * ones, such as struck-out text, hidden text and truncation, by hand.
 */
import { Heading, Icon, Spinner, Stack, Text, VisuallyHidden, type HeadingLevel } from '../../kit/index.ts'

export const title = 'Text, icons and spinners'

/**
 * Each level sets the look only. Section gives these headings a fixed accessibilityLevel of 3, so
 * six sizes don't upset the page's outline.
 */
const LEVELS: readonly HeadingLevel[] = [1, 2, 3, 4, 5, 6]
const TYPES = ['body', 'large', 'label', 'code', 'supporting', 'display-3', 'display-2', 'display-1'] as const
/**
 * The colour 'disabled' is absent here because Section shows it separately, inside a group marked
 * aria-disabled.
 */
const COLORS = ['primary', 'secondary', 'placeholder', 'accent'] as const
/**
 * Each name is passed both as the icon to draw and as its label.
 */
const SLOTS = [
  'close',
  'search',
  'check',
  'info',
  'success',
  'warning',
  'error',
  'chevronDown',
  'moreHorizontal',
]
/**
 * Used for the one-line and the three-line sample in a column 280 wide. Shortening it far enough
 * would leave nothing to cut; the sample "Fits on its line" covers that case.
 */
const LONG =
  'She counted the steps of the lighthouse and found one too many, and nobody on the island could tell her who had built it, or why.'

/**
 * The one-line sample has a tabIndex, so it can take keyboard focus although it is plain text. The
 * three data-testid values tell the truncation samples apart, two of which have the same content.
 */
export function Section() {
  return (
    <Stack gap={8}>
      <Stack direction="horizontal" gap={12} wrap="wrap">
        <Stack gap={2}>
          {LEVELS.map((level) => (
            <Heading key={level} level={level} accessibilityLevel={3}>
              The letter, heading {level}
            </Heading>
          ))}
        </Stack>
        <Stack gap={2}>
          {TYPES.map((type) => (
            <Text key={type} type={type}>
              Low tide, {type}
            </Text>
          ))}
        </Stack>
        <Stack gap={2}>
          {COLORS.map((color) => (
            <Text key={color} color={color}>
              The colour {color}
            </Text>
          ))}
          <Stack role="group" aria-disabled="true">
            <Text color="disabled">The colour disabled</Text>
          </Stack>
          <Text weight="bold" hasStrikethrough>
            Bold and struck out
          </Text>
          <Text hasTabularNumbers>1,860 / 3,000</Text>
          <Heading level={3} accessibilityLevel={4} className="manuscript" lang="zh-CN">
            潮间带来信
          </Heading>
          <VisuallyHidden>Only assistive technology reads this</VisuallyHidden>
        </Stack>
      </Stack>

      <Stack gap={3} width={280}>
        <Text maxLines={1} tabIndex={0} data-testid="one-line">
          {LONG}
        </Text>
        <Text maxLines={3} hasTruncateTooltip="below" data-testid="three-lines">
          {LONG}
        </Text>
        <Text maxLines={1} data-testid="fits">
          Fits on its line
        </Text>
      </Stack>

      <Stack direction="horizontal" gap={4} align="center">
        {SLOTS.map((slot) => (
          <Icon key={slot} icon={slot} label={slot} />
        ))}
        <Icon icon="warning" size="lg" color="warning" label="Large" />
        <Icon icon="error" size="sm" color="error" label="Small" />
        <Icon icon="success" size="xsm" color="success" label="Tiny" />
      </Stack>

      <Stack direction="horizontal" gap={6} align="center">
        <Spinner size="sm" />
        <Spinner />
        <Spinner size="lg" shade="subtle" />
        <Spinner size="xl" />
        <Spinner label="Reading the chapters" />
      </Stack>
    </Stack>
  )
}
