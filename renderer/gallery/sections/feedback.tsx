/*
 * Shows the kit's progress bars in three columns: plain and indeterminate, in the colours of
 * success, warning and error, and with marks. All values are fixed, so nothing here moves by
 * state.
 */
import * as stylex from '@stylexjs/stylex'
import { Progress, ProgressBar, Stack } from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Progress'

const styles = stylex.create({
  grid: { display: 'grid', gridTemplateColumns: 'repeat(3, minmax(0, 1fr))', gap: spacing[8] },
})

/**
 * The marks sit on the same scale as value. The novel at 60 stands exactly on the second mark; the
 * paused bar at 40 lies between the first and the second.
 */
const stages = [
  { value: 25, label: 'First volume' },
  { value: 60, label: 'Second volume' },
  { value: 100, label: 'The end' },
]

/**
 * The bar without a value is the indeterminate one: it has no number to show.
 */
export function Section() {
  return (
    <div {...stylex.props(styles.grid)}>
      <Stack gap={6}>
        <ProgressBar label="Chapters" value={62} hasValueLabel />
        <ProgressBar label="Chapters read" isLabelHidden value={62} />
        <ProgressBar label="Reading the manuscript" isIndeterminate />
      </Stack>
      <Stack gap={6}>
        <ProgressBar label="Saved" variant="success" value={100} hasValueLabel />
        <ProgressBar label="Nearly full" variant="warning" value={84} hasValueLabel />
        <ProgressBar label="Full" variant="error" value={100} hasValueLabel />
      </Stack>
      <Stack gap={6}>
        <ProgressBar label="The novel" value={60} marks={stages} hasValueLabel />
        <ProgressBar label="Paused" value={40} marks={stages} isDisabled hasValueLabel />
        <Progress label="Storage" value={38} aria-valuetext="380 MB of 1 GB" />
      </Stack>
    </div>
  )
}
