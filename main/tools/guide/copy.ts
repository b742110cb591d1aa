/** The guide in one language. Names in `**` are those on the screen; a check compares them with the texts of the pages. */
export interface GuideCopy {
  sidebarTitle: string
  stepLabel: string
  tipsLabel: string
  exampleLabel: string
  categories: readonly { title: string; sections: readonly GuideSection[] }[]
}

/** One page. */
export interface GuideSection {
  /** The same in every language. */
  id: string
  title: string
  intro: string
  stepsTitle?: string
  steps: readonly string[]
  tips?: string
  example?: { label?: string; body: string }
}

export interface GuidePage {
  path: string
  title: string
  category: string
  intro: string
  content: string
}

export const guidePages = (copy: GuideCopy): GuidePage[] =>
  copy.categories.flatMap(({ title: category, sections }) =>
    sections.map((section) => {
      const { id: path, title, intro } = section
      return { path, title, category, intro, content: rendered(section, copy) }
    }),
  )

function rendered(section: GuideSection, copy: GuideCopy): string {
  const { title, intro, stepsTitle = copy.stepLabel, steps, tips, example } = section
  const blocks = [
    `# ${title}`,
    intro,
    `## ${stepsTitle}`,
    steps.map((step, index) => `${index + 1}. ${step}`).join('\n'),
    ...(tips ? [`## ${copy.tipsLabel}`, tips] : []),
    ...(example ? [`## ${example.label ?? copy.exampleLabel}`, example.body] : []),
  ]
  return `${blocks.join('\n\n')}\n`
}
