import { useMemo, useState } from 'react'
import { CUSTOM_GENRE, type ProjectGenre, type ProjectLanguage } from '../../shared/novel/index.ts'
import {
  type CreateTemplateNovelInput,
  switchChoice,
  type TemplateDetail,
} from '../../shared/templates/index.ts'
import {
  handOverUnsaved,
  quillVane,
  useAction,
  useProjectNavigation,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../shell/index.ts'
import { fillTemplate } from './filled-template.ts'
import { templateWords } from './template-text.tsx'

interface Fields {
  title: string
  genre: ProjectGenre
  language: ProjectLanguage
  values: Record<string, string>
  choices: Record<string, boolean>
  /** Was sent, and nobody has answered yet: sent again, it is the same novel. */
  sent: CreateTemplateNovelInput | null
}

/** What an author says to make a novel of a template, and whether it can be made. */
export function useTemplateNovel(template: TemplateDetail) {
  const { lang } = useTranslation()
  const { openProject } = useProjectNavigation()
  const form = useUnsavedForm<Fields>(`quillVane_templateNovel:${template.id}`, {
    title: '',
    genre: CUSTOM_GENRE,
    language: lang,
    values: {},
    choices: {},
    sent: null,
  })
  const { title, genre, language, values, choices, sent } = form.fields
  const { structure } = template
  const parameters = structure?.templateParameters ?? []
  const options = structure?.choices?.filter(({ kind }) => kind === 'omittable') ?? []

  // What the template asks for no longer, since it was changed, is left out.
  const given = JSON.stringify([
    Object.fromEntries(parameters.map(({ key, defaultValue }) => [key, values[key] ?? defaultValue])),
    Object.fromEntries(options.map(({ id, defaultEnabled = true }) => [id, choices[id] ?? defaultEnabled])),
  ])
  const filled = useMemo(() => {
    const [parameterValues, selections] = JSON.parse(given) as [
      Record<string, string>,
      Record<string, boolean>,
    ]
    return { parameterValues, choices: selections, ...fillTemplate(template, parameterValues, selections) }
  }, [template, given])
  const skills = filled.shown?.skillsTemplate ?? []
  const { value: skillFaults = [] } = useRead(
    `template-skills ${JSON.stringify(skills)}`,
    () => quillVane.checkTemplateSkills({ skills }),
    { shows: ['skills'], isEnabled: skills.length > 0 },
  )
  const [isRefusedAsChanged, setIsRefusedAsChanged] = useState(false)

  const creation = useAction(async () => {
    setIsRefusedAsChanged(false)
    const written = {
      title: title.trim(),
      genre,
      language,
      parameterValues: filled.parameterValues,
      choices: filled.choices,
    }
    const request = sent ?? {
      intentId: crypto.randomUUID(),
      templateId: template.id,
      expectedContentHash: template.contentHash,
      ...written,
    }
    form.change({ sent: request })
    // On the disk before the novel is: after a crash in between, it would be made again.
    await handOverUnsaved()
    try {
      const { projectId } = await quillVane.createNovelFromTemplate(request)
      // What was written after a request whose answer was lost is in no novel yet.
      if (JSON.stringify({ ...request, ...written }) === JSON.stringify(request)) form.end()
      else form.change({ sent: null })
      openProject({ projectId })
    } catch (error) {
      // It was refused. What the author mends goes out as a new request.
      if (error instanceof Error && 'code' in error) {
        form.change({ sent: null })
        setIsRefusedAsChanged(error.code === 'CONFLICT')
      }
      throw error
    }
  }, 'templates.plan.failed')

  return {
    form,
    parameters,
    options,
    parameterValues: filled.parameterValues,
    choices: filled.choices,
    /** What the template itself says to its author, with the names that are filled in. */
    wordsOf: (text: string) =>
      templateWords(
        text,
        parameters.map((parameter) => ({
          ...parameter,
          label: filled.parameterValues[parameter.key]?.trim() || parameter.label,
        })),
      ),
    shown: filled.shown,
    faults: [...filled.faults, ...skillFaults],
    isRefusedAsChanged,
    creation,
    change: form.change,
    fillIn: (key: string, value: string) => form.change({ values: { ...values, [key]: value } }),
    choose: (id: string, isOn: boolean) =>
      form.change({ choices: switchChoice(structure ?? {}, filled.choices, id, isOn) }),
  }
}
