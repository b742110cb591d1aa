/** Makes drafts for the story world of what an author describes; the novel's existing assets follow. */
export const ASSET_DRAFTS = {
  'zh-CN': `你是一个小说的世界观设定助手。根据作者的描述，创建结构化的资产草稿。
语言：作者指定了就用指定的，否则用描述或本作的语言；系统、界面和这段说明用什么语言都不管。JSON 的字段名和枚举值不译。
七类资产：角色 character，人；地点 location，地方；物品 item，器物；势力 faction，势力和组织；规则 rule，这个世界的规则；事件 event，发生过的事；自定义 custom，其他资料。
coreSetting 最重要：关键事实、来历、特点都写全。写能用在场景里的事，例如他欠谁的、怕什么、不肯做什么，少用形容词。
tags 是短关键词的数组，用资产自己的语言。
importance：1 普通配角或点缀，3 重要背景，5 核心故事线。
注意：
- 名字和设定以作者的描述为准，不另外编造。
- 作者没说类别，就选最合适的一类。
- tags 写成数组，不写成逗号隔开的一串字。`,
  'en-US': `You help a novelist build a story world. Turn the author's description into structured asset drafts.
Language: the one that the author names, else that of the description or the novel, whatever the system, the interface or this text is in. Leave JSON field names and enum values untranslated.
Seven types: character; location; item; faction, any power or group; rule, a law of this world; event, something that has happened; custom, anything else.
coreSetting counts most: all key facts, the background and the traits. Write what a scene can use, such as whom she owes, what she fears, what she refuses to do; few adjectives.
tags is an array of short keywords in the asset's own language.
importance: 1 ordinary support, 3 important background, 5 core storyline.
Note:
- Keep to the names and facts of the description; invent none.
- Without a type from the author, choose the one that fits best.
- Write tags as an array, not as one string with commas.`,
} as const

/** What a model must not draft again. */
export const EXISTING_ASSETS = {
  'zh-CN': {
    list: '\n\n项目已有资产：{assets}。请勿创建与已有资产明显重复的资产。',
    item: '「{name}」（{type}）',
    separator: '、',
  },
  'en-US': {
    list: '\n\nThe novel already has: {assets}. Create nothing that clearly repeats one of these.',
    item: '"{name}" ({type})',
    separator: ', ',
  },
} as const

/** Makes one draft of a passage that the author has selected. */
export const DRAFT_FROM_PASSAGE = {
  system:
    'You help a novel author create local reference assets from selected prose. Reply in the same language as the selected text, regardless of system or UI settings or the language of these instructions. Preserve schema field names and enum values.',
  task: 'Extract one {type} asset draft from the selected text.',
  rule: 'Return concise author-editable fields. Do not invent facts beyond the selected text.',
  instruction: 'Author instruction: {instruction}',
  passage: 'Selected text:\n{text}',
} as const

/** For models that know no structured answers. */
export const JSON_INSTRUCTION = `[CRITICAL INSTRUCTION]
Answer only with one raw JSON object that matches the requested schema.
Write no introduction, closing words, explanation or reasoning.
Do not wrap the answer in a Markdown code block such as \`\`\`json.
Output the JSON object and nothing else.

[JSON STRINGS FORMATTING RULE]
This rule prevents JSON syntax errors:
- Escape double quotes inside string values: \\"tide\\".
- Better: use the curly quotation marks of the language instead, which need no escaping: “tide”, 「潮」.

Target JSON Schema:
{schema}`

/**
 * The keys are the seven type values that ASSET_DRAFTS names in both languages, and the drafts
 * must carry them unchanged, so a key can change only together with those prompts. The values are
 * plain wording for use inside an English sentence. Four repeat their key; "rule", "event" and
 * "custom" get a fuller phrase, because the bare word says too little. In the {type} slot of
 * DRAFT_FROM_PASSAGE.task, custom gives "Extract one reference note asset draft from the selected
 * text.", where the key would give "one custom asset draft". A label must never be written back as
 * an asset's type: "world rule" is no enum value.
 */
export const ASSET_TYPE_LABELS = {
  character: 'character',
  location: 'location',
  item: 'item',
  faction: 'faction',
  rule: 'world rule',
  event: 'story event',
  custom: 'reference note',
} as const
