/*
 * Finds the icon and the words by which a reference is shown. Both prefer what the reference
 * itself holds, an asset's type or a title given by its author, and fall back to tables by kind.
 */
import {
  BookOpen,
  FileText,
  LibraryBig,
  Lightbulb,
  ListTree,
  type LucideIcon,
  Shapes,
  Waypoints,
} from 'lucide-react'
import { assetTypeIcons, type Translate } from '../../../shell/index.ts'
import type { ArtifactTabRef } from './artifact.ts'

/**
 * The `Record` type makes a new kind fail to compile until it has an icon here.
 */
const ICONS: Record<ArtifactTabRef['kind'], LucideIcon> = {
  chapter: FileText,
  asset: Shapes,
  plotline: Waypoints,
  outline: ListTree,
  plan: BookOpen,
  brief: Lightbulb,
  collection: LibraryBig,
}

export function artifactIcon(ref: ArtifactTabRef): LucideIcon {
  if (ref.kind === 'asset' && ref.assetType) return assetTypeIcons[ref.assetType]
  // A collection takes the icon of its first entry, by the same rules; an empty one gets past this
  // line to `LibraryBig`.
  if (ref.kind === 'collection' && ref.entries[0]) return artifactIcon(ref.entries[0])
  return ICONS[ref.kind]
}

/** The title that its author has given it. */
export function artifactTitle(ref: ArtifactTabRef): string | undefined {
  if (ref.kind === 'asset' || ref.kind === 'plotline') return ref.name
  return ref.kind === 'chapter' || ref.kind === 'outline' ? ref.title : undefined
}

export function artifactLabel(ref: ArtifactTabRef, t: Translate): string {
  // Has to come first: `artifactKindKeys` has no entry for collections, and this return rules them
  // out for the lookup below.
  if (ref.kind === 'collection') return ref.title
  // With `||` an empty title also gives way to the name of the kind.
  return artifactTitle(ref) || t(artifactKindKeys[ref.kind])
}

/** What things of a kind are called. */
export const artifactKindKeys = {
  chapter: 'ai.assistant.artifact.chapterTitle',
  asset: 'ai.assistant.artifact.assetTitle',
  plotline: 'ai.assistant.artifact.plotlineTitle',
  outline: 'ai.assistant.artifact.outlineTitle',
  plan: 'ai.assistant.artifact.planTitle',
  brief: 'ai.pitchBrief.title',
} as const
