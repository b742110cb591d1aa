import { CircleAlert } from 'lucide-react'
import { registerThemeIcons } from '../../icon/registry.tsx'
import { productTheme } from './theme.ts'

/** Where the product draws a slot in its own way: trouble is a mark to look at, not a cross to close. */
registerThemeIcons(productTheme.name, {
  error: <CircleAlert size="1em" strokeWidth="inherit" aria-hidden />,
})
