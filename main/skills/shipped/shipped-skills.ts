/*
 * Turns markdown files, held as strings, into skill records. `discoverAgentSkills` finds each
 * `SKILL.md`, and `readSkill` builds one record from that file, its English sibling and the
 * `references/` folder beside it, while `readFile` splits header from body. Paths alone tie these
 * files together, so renaming one changes what belongs to a skill. The digest is a constant of the
 * module, but the records are parsed anew on each call.
 */
import { createHash } from 'node:crypto'
import { SKILL_AGENTS, type SkillAgent, type SkillReferenceText } from '../../../shared/skills/index.ts'
import { LANGUAGES } from '../../../shared/text/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { shippedName } from './names.ts'

// The skills that come with the program stand in `skills/builtin`, each in Chinese and in English. They are built into
// the program as texts.

interface ShippedText {
  description: string
  body: string
}

export interface ShippedReference extends SkillReferenceText {
  english: ShippedText | null
}

export interface ShippedSkill {
  name: string
  displayName: string | null
  displayNameEn: string | null
  chinese: ShippedText
  english: ShippedText | null
  targetAgents: SkillAgent[]
  defaultEnabled: boolean
  canAutoTrigger: boolean
  canCommand: boolean
  protected: boolean
  category: string | null
  references: ShippedReference[]
}

const FILES = import.meta.glob<string>('../../../skills/builtin/**/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** Changes with any of the texts. Known beforehand, since each start asks for it. */
export const SHIPPED_DIGEST = Object.entries(FILES)
  .reduce(
    (hash, [path, text]) => hash.update(`${path}\0${text.length}\0`).update(text),
    createHash('sha256').update(JSON.stringify(LANGUAGES.map((language) => TEXTS[language].skills))),
  )
  .digest('hex')

export const digestOf = (body: string): string => createHash('sha256').update(body).digest('hex')

/**
 * Sorting the paths fixes the order of the result, whatever order the keys have. A skill without a
 * name, a Chinese description or an agent listed in `SKILL_AGENTS` is dropped without an error.
 */
export function discoverAgentSkills(files: Readonly<Record<string, string>> = FILES): ShippedSkill[] {
  return Object.keys(files)
    .filter((path) => path.endsWith('/SKILL.md'))
    .sort()
    .map((path) => readSkill(files, path.slice(0, -'SKILL.md'.length)))
    .filter(({ name, chinese, targetAgents }) => name && chinese.description && targetAgents.length > 0)
}

export const findBundledAgentSkill = (name: string): ShippedSkill | undefined =>
  discoverAgentSkills().find((skill) => skill.name === name)

function readSkill(files: Readonly<Record<string, string>>, folder: string): ShippedSkill {
  const { fields, body } = readFile(files[`${folder}SKILL.md`]!)
  // `defaultEnabled` stays on unless its text is exactly false. The other three switches need
  // exactly true, so True or yes leaves them off.
  const setting = (key: string) => fields[`quillvane.${key}`] ?? ''
  const isFor = new Set(setting('targetAgents').split(/[,\s]+/))
  const name = fields.name ?? ''
  return {
    name,
    displayName: shippedName(name, 'zh-CN') ?? null,
    displayNameEn: shippedName(name, 'en-US') ?? null,
    chinese: { description: fields.description ?? '', body },
    english: textAt(files, `${folder}SKILL.en-US.md`),
    targetAgents: SKILL_AGENTS.filter((agent) => isFor.has(agent)),
    defaultEnabled: setting('defaultEnabled') !== 'false',
    canAutoTrigger: setting('canAutoTrigger') === 'true',
    canCommand: setting('canCommand') === 'true',
    protected: setting('protected') === 'true',
    category: setting('category') || null,
    references: Object.keys(files)
      .filter((path) => path.startsWith(`${folder}references/`) && !path.endsWith('.en-US.md'))
      .sort()
      .map((path) => {
        const text = textAt(files, path)!
        return {
          name: path.slice(`${folder}references/`.length, -'.md'.length),
          description: text.description,
          bodyMarkdown: text.body,
          english: textAt(files, path.replace(/\.md$/, '.en-US.md')),
        }
      }),
  }
}

function textAt(files: Readonly<Record<string, string>>, path: string): ShippedText | null {
  const file = files[path]
  if (file === undefined) return null
  const { fields, body } = readFile(file)
  return { description: fields.description ?? '', body }
}

/** Reads `key: value` lines, those below "metadata:" too. A description may hold what YAML would take for more. */
function readFile(text: string): { fields: Record<string, string>; body: string } {
  // The header ends at the first line of three dashes below the opening one, so later such lines
  // stay in the body. A text that does not begin with that line fails to match as a whole.
  const [, header = '', body = ''] = /^---\n(.*?)\n---\n(.*)$/s.exec(text) ?? []
  const lines = header.split('\n').flatMap((line) => {
    // The key stops at the first colon: `description: Tone: dry` gives `description` and `Tone:
    // dry`. A line with nothing after its colon, such as `metadata:`, is passed over.
    const [, key, value] = /^\s*([^:]+):\s*(.*?)\s*$/.exec(line) ?? []
    return key && value ? [[key, value.replace(/^"(.*)"$/, '$1')]] : []
  })
  // Nested keys land on one level with the rest, and the later of two equal keys wins.
  return { fields: Object.fromEntries(lines), body: body.trim() }
}
