/*
 * Lets the assistant handle writing templates, and the novel plan made from one, as YAML
 * documents. A lookup goes through find, which pairs each path with a locator; read and write then
 * take such a path and load the data afresh. Text, revision and validation go through the same
 * small helpers, so the string that is read, the string that an edit is applied to and the string
 * that the revision covers are alike. Templates can be written, while the plan is read only and is
 * looked up by the session in the scope, not by its path.
 */
import { z } from 'zod'
import { toolInputSchema } from '../../../shared/assistant/tool-input/index.ts'
import { PROJECT_LANGUAGES } from '../../../shared/novel/index.ts'
import {
  type TemplateContent,
  templateDraftSchema,
  type TemplateDetail,
} from '../../../shared/templates/index.ts'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { findTemplateWish, listNamedTemplates } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  findWishedApplication,
  getTemplate,
  listDraftedTemplates,
  saveTemplate,
  type TemplateApplication,
} from '../../templates/index.ts'
import type { DocumentFamily, DocumentText } from '../documents/family.ts'
import { earlierTextInReceipt } from '../documents/kinds/earlier-text.ts'
import { matchesLocator, placesAmongNamesakes } from '../documents/locators.ts'
import { documentPath, parseDocumentPath } from '../documents/paths.ts'
import { genreField, genreIn } from '../world/novels/genre.ts'
import { parseDocumentYaml, serializeDocumentYaml } from '../yaml/parse.ts'
import { compareTemplates } from './compare-templates.ts'

const MAX_CHARS = 1_000_000

/**
 * The id is the second segment, and templateAt and artifact take it back out by that position. A
 * change to this shape has to be made there too.
 */
const templatePath = (id: string): string => documentPath('app', ['templates', id, 'template.yaml'])

/**
 * Picks just the three editable fields, so the id and the content hash of a TemplateDetail stay
 * out of the text. Reading and writing both use it, so an edit is matched against the same text
 * that was read.
 */
const textOf = ({ title, sections, structure }: TemplateContent): string =>
  serializeDocumentYaml({ title, sections, structure })

interface ExampleWords {
  title: string
  cost: string
  everyTime: string
  summary: string
  useCase: string
  beat: string
  who: string
  seeks: string
  never: string
}

/**
 * Builds the example from a typed TemplateContent, so the type checker notices when the shape
 * changes. Ids, roles and positions are the same in each language, and only the words differ. The
 * beat points to its section through sectionId. Like planExampleOf, it runs while the families
 * below are being built, so it has to be declared above them.
 */
const exampleOf = (words: ExampleWords): string => {
  const template: TemplateContent = {
    title: words.title,
    sections: [
      {
        id: 'investigation',
        kind: 'method',
        category: 'conflict',
        title: words.cost,
        content: words.everyTime,
        mechanismRole: 'core',
      },
    ],
    structure: {
      scaffoldVersion: 2,
      summary: words.summary,
      useCases: [words.useCase],
      phases: [],
      beats: [
        {
          id: 'discovery',
          sectionId: 'investigation',
          label: words.beat,
          role: 'setup',
          start: 0,
          end: 15,
          after: [],
        },
      ],
      assetTemplates: {
        characters: [
          {
            id: 'investigator',
            name: words.who,
            type: 'character',
            description: words.seeks,
            taboos: words.never,
          },
        ],
      },
    },
  }
  return serializeDocumentYaml(template).trimEnd()
}

const planExampleOf = (title: string, genre: string): string =>
  serializeDocumentYaml({ title, genre, parameterValues: {}, choices: {}, changes: [] }).trimEnd()

/** Those that the author has named in this conversation, and those that the assistant has made in it. */
export const templateTexts: DocumentFamily = {
  kind: 'template',
  format: {
    type: 'yaml',
    texts: {
      'zh-CN': {
        hint: '创作模板的 YAML：title、sections、structure。只改需要变化的内容，其余照原样留着。{{变量}} 和 {% if 选择 %}…{% endif %} 只能用模板里声明过的。',
        example: exampleOf({
          title: '代价推动的调查',
          cost: '代价',
          everyTime: '每次调查都会增加主角承担的代价。',
          summary: '主角在不断增加的代价中接近真相。',
          useCase: '调查故事',
          beat: '发现第一条线索',
          who: '调查者',
          seeks: '寻找失踪的朋友。',
          never: '不牺牲无辜者。',
        }),
      },
      'en-US': {
        hint: 'A writing template as YAML: title, sections, structure. Change only what has to change, and leave the rest as it stands. {{variable}} and {% if choice %}…{% endif %} take only what the template declares.',
        example: exampleOf({
          title: 'An inquiry that costs',
          cost: 'The price',
          everyTime: 'Each thing that she finds out costs her more than the last.',
          summary: 'She comes closer to the truth, and it costs her more each time.',
          useCase: 'stories of an inquiry',
          beat: 'The first trace',
          who: 'The one who asks',
          seeks: 'Looks for a friend who is gone.',
          never: 'Let an innocent pay.',
        }),
      },
    },
    schema: () => toolInputSchema(templateDraftSchema),
    maxChars: MAX_CHARS,
  },
  // Offers the templates that the session has named and those drafted in it, then keeps those that
  // fit what is wanted.
  find(connection, scope, wanted) {
    const ids = [...listNamedTemplates(connection, scope.sessionId), ...draftedIn(connection, scope)]
    // A template can be both named and drafted, so the set leaves one of each id. An id whose
    // template is gone adds nothing to the list.
    const templates = [...new Set(ids)].flatMap((id) => getTemplate(connection, id) ?? [])
    // Worked out over the whole list before the filter below runs, because places is read by
    // index. Filtering first would pair titles with the wrong places, and would hide that a title
    // has namesakes.
    const places = placesAmongNamesakes(templates.map(({ title }) => title))
    return templates
      .map(({ id, title }, index) => ({
        path: templatePath(id),
        locator: { kind: 'template', name: title, filter: places[index] },
      }))
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read: (scope, path) => scope.database.read((connection) => readText(connection, path)),
  // Shows the summary alone, or an empty string where the structure or its summary is absent.
  shown: (_scope, _path, text) => [{ field: 'description', after: parsed(text).structure?.summary ?? '' }],
  compare: (before, after) => compareTemplates(parsed(before), parsed(after)),
  // Only the throw matters: text that is not YAML, or does not fit the draft schema, fails here,
  // and the parsed value is dropped.
  check: (_connection, _scope, _path, text) => void parsed(text),
  write: (scope, path, change) =>
    change.commit((connection) => {
      // Read inside the commit and with its connection, so that the text being edited and the hash
      // expected by the save come from the same state of the template.
      const template = templateAt(connection, path)
      const now = textOf(template)
      const { id, contentHash: expectedContentHash } = template
      // The edited text is parsed before anything is saved, so an edit that breaks the schema
      // throws and leaves the template as it was.
      const content = parsed(change.apply(documentOf(path, now)))
      const saved = saveTemplate(connection, { id, expectedContentHash, ...content })
      // Any outcome but saved is reported as a conflict, which tells the model to read again
      // instead of retrying the same edit.
      if (saved.status !== 'saved')
        throw new DocumentError('CONFLICT', 'The template changed. Read it again.')
      // The revision comes from reading the template back, since the saved content is serialized
      // anew and may be laid out differently from the edited text. The details keep the whole text
      // from before the change.
      return { revision: readText(connection, path).revision, details: { before: now } }
    }),
  ...earlierTextInReceipt,
  artifact: ({ path, locator }) => ({
    kind: 'template',
    id: parseDocumentPath(path).segments[1]!,
    title: locator.name,
  }),
}

/**
 * Roles other than the author get no drafts, though find still offers them the templates named in
 * the session.
 */
const draftedIn = (connection: Connection, { role, sessionId }: ToolScope): string[] =>
  role === 'author' ? listDraftedTemplates(connection, sessionId) : []

/**
 * Both steps throw: the YAML parser, which is given the length limit, and then the schema. Callers
 * therefore get valid content or an exception.
 */
const parsed = (text: string): TemplateContent =>
  templateDraftSchema.parse(parseDocumentYaml(text, MAX_CHARS))

/**
 * Throws where there is no template, so that callers need no null check. A path found earlier can
 * outlive its template.
 */
function templateAt(connection: Connection, path: string): TemplateDetail {
  const template = getTemplate(connection, parseDocumentPath(path).segments[1]!)
  if (!template) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Template is unavailable.')
  return template
}

const readText = (connection: Connection, path: string): DocumentText =>
  documentOf(path, textOf(templateAt(connection, path)))

/**
 * The path is digested along with the text, so two templates with identical text still have
 * different revisions.
 */
const documentOf = (path: string, text: string): DocumentText => ({ text, revision: digestOf([path, text]) })

/** What a model says of the novel that it plans. */
export const planFieldsIn = (interfaceLanguage: ToolScope['language']) =>
  z.strictObject({
    title: z.string().trim().min(1).max(200).optional(),
    genre: genreField(interfaceLanguage).min(1).optional(),
    language: z.enum(PROJECT_LANGUAGES).nullish().describe('Of the prose.'),
    parameterValues: z.record(z.string(), z.string().max(2000)).optional(),
    choices: z.record(z.string(), z.boolean()).optional(),
    changes: z
      .array(z.string().trim().min(1).max(1000))
      .max(50)
      .optional()
      .describe(
        'A sentence for each adaptation in templateChanges, for the author. They change nothing by themselves.',
      ),
    // As a schema it would cost every request thousands of tokens.
    templateChanges: z
      .record(z.string(), z.unknown())
      .optional()
      .describe(
        '{sections: {upsert, removeIds}, products: {fields of structure that change, whole}}. Always send products.summary: it becomes the novel overview. Write it for this book.',
      ),
  })

/** The novel plan of a conversation, with the template as it was adapted for it. Its own tool changes it. */
export const templatePlanText: DocumentFamily = {
  kind: 'template-plan',
  changedWith: 'prepare_template_plan',
  foundIn: 'global',
  format: {
    type: 'yaml',
    texts: {
      'zh-CN': {
        hint: '当前建书方案和它所用的模板，只读；修改请用 prepare_template_plan。',
        guide:
          '使用上下文已提供的模板与当前方案，prepare_template_plan 自动绑定本次建书。提交 title、genre、parameterValues、choices 和 templateChanges：其中 products.summary 每次都写，它就是这本书的小说总纲；其余只附有变化的字段，每处改编在 changes 里写一句。缺少上下文或发生冲突时用 action:inspect 获取方案与模板。作者在聊天方案卡确认后，程序一次创建全部产物。',
        example: planExampleOf('调查者的代价', '悬疑惊悚'),
      },
      'en-US': {
        hint: 'The novel plan and the template that it uses, read only. Change it with prepare_template_plan.',
        guide:
          'Work from the template and the plan that stand in the context; prepare_template_plan knows which they are. Send title, genre, parameterValues, choices and templateChanges: always its products.summary, the novel overview written for this book, and of the rest only the fields that change, each adaptation with a sentence in changes. Where the context lacks them, or after a conflict, action: inspect gives plan and template. Once the author has confirmed the plan on its card, the program creates all of it at once.',
        example: planExampleOf('What it costs to ask', 'suspense and thriller'),
      },
    },
    schema: () => toolInputSchema(planFieldsIn('en-US')),
    maxChars: MAX_CHARS,
  },
  // Gives one entry or none, as a session has at most one plan in view. Until a plan exists, the
  // entry goes by the title of the template.
  find(connection, scope, wanted) {
    const application = applicationOf(connection, scope)
    if (!application) return []
    const locator = { kind: 'template-plan', name: application.plan?.title ?? application.template.title }
    return matchesLocator(locator, wanted)
      ? [{ path: documentPath('app', ['sessions', scope.sessionId, 'template-plan.yaml']), locator }]
      : []
  },
  read: (scope, path) =>
    scope.database.read((connection) => {
      // The session in the scope decides which plan is read; the path only goes into the revision.
      const application = applicationOf(connection, scope)
      if (!application) throw new DocumentError('DOCUMENT_NOT_FOUND', 'There is no novel plan.')
      return documentOf(path, serializeDocumentYaml(planView(application, scope.language)))
    }),
  shown: () => [],
}

/**
 * Gives a falsy value for a role other than the author, for a session without a template wish, and
 * where the wish has no application. Both callers test for that.
 */
function applicationOf(connection: Connection, { role, sessionId }: ToolScope) {
  const wish = role === 'author' ? findTemplateWish(connection, sessionId) : null
  return wish && findWishedApplication(connection, sessionId, wish)
}

/** Without the texts that follow from the rest. */
export function planView(
  { plan, source }: Pick<TemplateApplication, 'plan' | 'source'>,
  language: ToolScope['language'],
) {
  // A missing plan stays missing while the template is still given, so a model can read what it is
  // to plan from. The genre is put into the interface language, and sections and structure come
  // from source, not from the plan.
  return {
    plan: plan && {
      title: plan.title,
      genre: genreIn(language, plan.genre),
      language: plan.language,
      status: plan.status,
      parameterValues: plan.parameterValues,
      choices: plan.choices,
      changes: plan.changes,
    },
    template: { sections: source.sections, structure: source.structure },
  }
}
