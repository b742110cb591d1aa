/*
 * Draws a reference as an inline chip with an icon and its label, and lets other code ask for the
 * same icon. The chip carries its whole reference as JSON in data-tag-ref, so whoever finds the
 * element can read back what it points at.
 */
import {
  BookOpen,
  BookOpenCheck,
  BookText,
  FileText,
  Layers,
  type LucideIcon,
  MessageSquareQuote,
  Shapes,
} from 'lucide-react'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { Icon } from '../../kit/index.ts'

/**
 * Partial, because a type may go without an entry: outline has none and gets the fallback of
 * referenceIcon.
 */
const ICONS: Partial<Record<AiAgentTaskReference['type'], LucideIcon>> = {
  chapter: FileText,
  latest_written_chapter: FileText,
  asset: Shapes,
  deconstruction: BookOpenCheck,
  research_source: BookText,
  research_report: BookOpenCheck,
  project: BookOpen,
  reference_project: BookOpen,
  selection: MessageSquareQuote,
  template: Layers,
}

/**
 * Asks for the type alone, so a caller needs no complete reference.
 */
export const referenceIcon = ({ type }: Pick<AiAgentTaskReference, 'type'>): LucideIcon =>
  ICONS[type] ?? FileText

/** Something that a message points at. It takes the focus, so that the keyboard can ask what it is. */
export function ReferenceChip({ reference }: { reference: AiAgentTaskReference }) {
  return (
    <span
      role="button"
      tabIndex={0}
      aria-label={reference.label}
      data-tag-ref={JSON.stringify(reference)}
      className="mx-px mb-px inline-flex max-w-full items-center gap-[3px] rounded-(--radius-inner) bg-(--color-accent-muted) px-[5px] align-bottom text-[13px] leading-[20px] text-(--color-text-accent) focus-visible:outline-2 focus-visible:outline-(--color-accent)"
    >
      <Icon icon={referenceIcon(reference)} size="xsm" />
      <span className="truncate">{reference.label}</span>
    </span>
  )
}
