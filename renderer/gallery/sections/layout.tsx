/*
 * Lays out cards, nested sections and header, content and footer frames in several sizes, so that
 * padding, dividers and scrolling can be compared side by side. Most of it is static markup in
 * Section. Notice and LongDialog hold the only state: a counter that replays an entry animation,
 * and an open flag shared by everything that can open or close the dialog.
 */
import * as stylex from '@stylexjs/stylex'
import { useState } from 'react'
import {
  Button,
  Card,
  Dialog,
  DialogHeader,
  Layout,
  LayoutContent,
  LayoutFooter,
  LayoutHeader,
  Section as KitSection,
  Stack,
  Text,
  useEntryAnimation,
} from '../../kit/index.ts'
import { color, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Cards, sections and layouts'

/**
 * The bleed style undoes the padding of the container around it through the custom properties it
 * reads. With a start padding of 16px the start margin becomes -16px, so the background reaches
 * the edge, and paddingInline puts the text back where it was. Without a container the 0px
 * fallback leaves the margins at zero.
 */
const styles = stylex.create({
  bleed: {
    marginInlineStart: 'calc(-1 * var(--container-padding-inline-start, 0px))',
    marginInlineEnd: 'calc(-1 * var(--container-padding-inline-end, 0px))',
    paddingInline: 'var(--container-padding-inline-start)',
    backgroundColor: color.accentMuted,
  },
  panel: { width: 160, padding: spacing[3], backgroundColor: color.backgroundMuted },
  column: { backgroundColor: color.accentMuted },
})

/**
 * The count serves as the key of the text, so each click makes React discard the old element and
 * mount a new one. Without the changing key the same element would stay and its entry animation
 * would not start again. At 0 nothing is shown, so the first click brings "Notice 1".
 */
function Notice() {
  const [count, setCount] = useState(0)
  const slideDown = useEntryAnimation('slideDown')
  return (
    <Stack direction="horizontal" gap={3} align="center">
      <Button label="Show a notice" onClick={() => setCount(count + 1)} />
      {count > 0 && (
        <Text key={count} xstyle={slideDown} display="block">
          Notice {count}
        </Text>
      )}
    </Stack>
  )
}

/** Only the middle of a long dialog scrolls. */
function LongDialog() {
  // One flag drives the dialog: the button sets it to true, the footer button sets it to false,
  // and both the dialog and its header get the setter to report their own changes. Twenty rules
  // under a maxHeight of 400 give the content more than fits, while the header and footer are
  // passed separately from it.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button label="Show a long dialog" onClick={() => setOpen(true)} />
      <Dialog isOpen={isOpen} onOpenChange={setOpen} maxHeight={400}>
        <Layout
          header={<DialogHeader title="The rules of the sea" onOpenChange={setOpen} />}
          content={
            <LayoutContent data-testid="rules">
              <Stack gap={4} align="start">
                <Button label="Read aloud" />
                {Array.from({ length: 20 }, (_, index) => (
                  <Text key={index}>Rule {index + 1}: the tide keeps what it takes.</Text>
                ))}
              </Stack>
            </LayoutContent>
          }
          footer={
            <LayoutFooter hasDivider>
              <Stack direction="horizontal" justify="end">
                <Button variant="primary" label="Understood" onClick={() => setOpen(false)} />
              </Stack>
            </LayoutFooter>
          }
        />
      </Dialog>
    </>
  )
}

/**
 * The padding props count in steps of 4 px: paddingBlockStart 6 gives the 24 px and padding 2 the
 * 8 px that the text of the padded section names. The section inside sets no padding of its own.
 * The scrolling card has a tabIndex of 0 so that the keyboard can reach it, and a role and label
 * so that it has a name there. The export card stands outside a dialog, so its header gets an
 * onOpenChange that does nothing.
 */
export function Section() {
  return (
    <Stack gap={8}>
      <Stack direction="horizontal" gap={4} wrap="wrap" align="start">
        <Card width={200}>
          <Stack gap={2}>
            <Text>A card with the theme’s padding</Text>
            <div {...stylex.props(styles.bleed)}>This reaches its edges</div>
          </Stack>
        </Card>
        <Card width={200} variant="muted" padding={3}>
          Muted
        </Card>
        <Card width={200} variant="transparent" elevation="med" padding={3}>
          Floating
        </Card>
        <Card width={200} variant="composer" padding={3}>
          The assistant’s frame
        </Card>
        <Card width={200} variant="composer" padding={3} data-dragging-over="">
          Something is dragged over it
        </Card>
        <Card width={200} height={80} tabIndex={0} role="group" aria-label="Scrolling card">
          A card with a height of its own scrolls what does not fit into it, instead of growing or hiding it.
        </Card>
      </Stack>

      <Stack direction="horizontal" gap={4}>
        <KitSection
          width={280}
          variant="muted"
          padding={2}
          paddingBlockStart={6}
          data-testid="padded-section"
        >
          <Text>24 px above, 8 px elsewhere</Text>
          <KitSection dividers={['top', 'end']} data-testid="section-inside">
            Inside: 8 px as well
          </KitSection>
        </KitSection>
        <Notice />
        <LongDialog />
      </Stack>

      <Stack direction="horizontal" gap={4} wrap="wrap">
        <Card width={420} height={280} aria-label="Dialog-like card">
          <Layout
            header={
              <DialogHeader
                title="Export the novel"
                subtitle="All 47 chapters"
                onOpenChange={() => undefined}
                endContent={<Button variant="ghost" size="sm" label="Help" />}
              />
            }
            content={
              <LayoutContent data-testid="under-header">
                The header has no divider, so the text follows it closely.
              </LayoutContent>
            }
            footer={
              <LayoutFooter>
                <Stack direction="horizontal" gap={2} justify="end">
                  <Button variant="ghost" label="Cancel" />
                  <Button variant="primary" label="Export" />
                </Stack>
              </LayoutFooter>
            }
          />
        </Card>
        <Card width={560} height={280}>
          <Layout
            defaultHasDividers
            header={<LayoutHeader>Header</LayoutHeader>}
            start={<div {...stylex.props(styles.panel)}>Panel</div>}
            content={<LayoutContent data-testid="beside-panel">Content between dividers</LayoutContent>}
            footer={<LayoutFooter>Footer</LayoutFooter>}
          />
        </Card>
      </Stack>

      <Card height={160} padding={0}>
        <Layout
          contentWidth={480}
          content={
            <LayoutContent data-testid="aligned" tabIndex={0} label="Aligned content" role="group">
              <div {...stylex.props(styles.column)}>
                A column of 480 px with its paddings, in a scrolling area as wide as the card.
              </div>
            </LayoutContent>
          }
        />
      </Card>
    </Stack>
  )
}
