import { clsx, type ClassValue } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

/** To Tailwind a line height holds whatever size follows it: `leading-5 text-sm` keeps both. */
const merge = extendTailwindMerge({ override: { conflictingClassGroups: { 'font-size': [] } } })

/** Joins class names; of two utilities for the same property the later one wins. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}
