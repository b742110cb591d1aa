import type { ComponentType } from 'react'

/** What each file of `sections/` exports: a title and a component that shows one folder of the kit. */
type SectionFile = { title: string; Section: ComponentType }

const files = import.meta.glob<SectionFile>('./sections/*.tsx', { eager: true })

/** Every section of the gallery, by file name: the name is also the fragment that leads to it. */
export const sections = Object.entries(files).map(([path, { title, Section }]) => ({
  name: path.replace(/^.*\/|\.tsx$/g, ''),
  title,
  Section,
}))
