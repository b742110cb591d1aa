import { ProgressBar, type ProgressBarProps } from './progress-bar.tsx'

/** How much of something is used: a quiet bar, unless the amount itself is trouble. */
export function Progress({ variant = 'neutral', ...props }: ProgressBarProps) {
  return <ProgressBar variant={variant} {...props} />
}
