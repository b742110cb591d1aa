// How the novel at hand and what the author points at are told to the model.

import type { ProjectGenre } from '../../shared/novel/index.ts'

/** A label that ends in a space is followed by its text. */
export const NOVEL_COPY = {
  'zh-CN': {
    userMemoryHeader: '作者对所有作品的要求（和本作的写作规则冲突时，以规则为准）：',
    projectMemoryHeader: '作者对这部小说的要求：',
    projectContextHeader: '这部小说：',
    projectLabel: '《{title}》；题材：{genre}；状态：{status}；预计字数：{words}',
    customGenre: '自定义',
    notSetWords: '未定',
    outlineLabel: '小说总纲：',
    outlineContinued: '（总纲还没完：用 read_document 从 offset {offset} 读下去。）',
    rulesLabel: '写作规则，每次动笔都照做：',
    rulesContinued: '（规则还没完：用 read_document 从 offset {offset} 读下去，再动笔。）',
    protagonistHeader: '主要角色：',
    protagonistItemLabel: '- {name}（重要度 {importance}）：{setting}',
    protagonistTaboosSuffix: '（绝不会：{taboos}）',
    assetsHeader: '【核心角色与设定】:',
    assetItemLabel: '- {name} ({type}, 重要度 {importance}): {setting}',
    worldRulesHeader: '这个世界的规则，剧情不能违反：',
    worldRuleItemLabel: '- {name}：{setting}',
    plotlinesHeader: '眼下的情节线：',
    plotlineItemLabel: '- {name}（{status}）：{state}',
    plotlineProposalsHeader: '已经提议、等作者决定的情节线，不用再提：',
    plotlineProposalItemLabel: '- {name}',
    plotlineProposalCountLabel: '等作者决定的情节线提案：{count} 条',
    frontierHeader: '写作进度：',
    latestWrittenLabel: '最新已写章节：第 {index} 章《{title}》，ref {ref}',
    noWrittenChapters: '还没有写好的章节',
    activeChapterLabel: '作者打开着的章节：第 {index} 章《{title}》，ref {ref}',
    chapterLengthSuffix: '，{words} 字',
    nextOutlineLabel: '下一章，只有大纲：第 {index} 章《{title}》，ref {ref}',
    futureOutlineLabel: '还没写的章节：{count} 章',
    currentTimeLabel: '现在：{time}',
    attachmentsHeader:
      '## 当前会话附件文件 (Session Attachments)\n当前会话附件如下，从旧到新。用 `read_file` 读，`search_file_content` 搜索：',
    attachment: '- {name} ({size})',
    attachmentNew: '（随这条消息而来）',
    selectionReference: `〔作者选中的文字，出自第 {index} 章《{title}》〕
{text}
〔选中的文字到此为止〕`,
    objectReference: '〔作者指的是：{kind}「{name}」，{ref}〕',
    referencedText: `〔{kind}「{name}」的内容〕
{text}
〔内容到此为止〕`,
    templateReference: `〔作者指的是创作模板「{name}」，kind 为 template〕
{text}
〔模板到此为止〕`,
    longTemplate:
      '〔作者指的是创作模板「{name}」，kind 为 template。它太长，没有附在这里：用 read_document 读，要建书就先用 prepare_template_plan 的 action: inspect 看目录〕',
    goneTemplate: '〔作者指的创作模板「{name}」已经删除，读不到了。告诉作者〕',
    pictureLeftOut: '〔图片「{name}」，这次没有附上〕',
  },
  'en-US': {
    userMemoryHeader: "What the author wants in all novels (this novel's writing rules win):",
    projectMemoryHeader: 'What the author wants in this novel:',
    projectContextHeader: 'This novel:',
    projectLabel: '"{title}"; genre: {genre}; status: {status}; planned words: {words}',
    customGenre: 'custom',
    notSetWords: 'not set',
    outlineLabel: 'Novel overview: ',
    outlineContinued: '(The overview goes on: read_document from offset {offset}.)',
    rulesLabel: 'Writing rules, for every line you write: ',
    rulesContinued: '(The rules go on: read_document from offset {offset} before you write.)',
    protagonistHeader: 'Main characters:',
    protagonistItemLabel: '- {name} (importance {importance}): {setting}',
    protagonistTaboosSuffix: ' (would never: {taboos})',
    assetsHeader: 'Its main characters and facts:',
    assetItemLabel: '- {name} ({type}, importance {importance}): {setting}',
    worldRulesHeader: "Laws of this world, which the plot can't break:",
    worldRuleItemLabel: '- {name}: {setting}',
    plotlinesHeader: 'Plotlines now:',
    plotlineItemLabel: '- {name} ({status}): {state}',
    plotlineProposalsHeader: "Plotlines that await the author's decision; don't propose them again:",
    plotlineProposalItemLabel: '- {name}',
    plotlineProposalCountLabel: 'Plotline proposals that await the author: {count}',
    frontierHeader: 'Writing progress:',
    latestWrittenLabel: 'Latest written chapter: {index}, "{title}", ref {ref}',
    noWrittenChapters: 'No chapter is written yet',
    activeChapterLabel: 'Chapter that the author has open: {index}, "{title}", ref {ref}',
    chapterLengthSuffix: ', {words} words',
    nextOutlineLabel: 'Next chapter, outline only: {index}, "{title}", ref {ref}',
    futureOutlineLabel: 'Chapters not written yet: {count}',
    currentTimeLabel: 'Now: {time}',
    attachmentsHeader:
      '## Session attachments\nThe files of this conversation, oldest first. Read them with `read_file`, search them with `search_file_content`:',
    attachment: '- {name} ({size})',
    attachmentNew: '(came with this message)',
    selectionReference: `[Selected by the author in chapter {index}, "{title}"]
{text}
[End of the selection]`,
    objectReference: '[The author means: {kind} "{name}", {ref}]',
    referencedText: `[What the {kind} "{name}" says]
{text}
[End of the {kind}]`,
    templateReference: `[The author means the writing template "{name}", kind "template"]
{text}
[End of the template]`,
    longTemplate:
      '[The author means the writing template "{name}", kind "template". It is too long to stand here: read it with read_document, or, for a novel of it, begin with the index that prepare_template_plan gives with action: inspect]',
    goneTemplate: '[The writing template "{name}" that the author means was deleted. Tell the author]',
    pictureLeftOut: '[Picture "{name}", not attached any more]',
  },
} as const

/** Behind the novel's facts, in every language. */
export const MANUSCRIPT_LANGUAGE =
  "Manuscript language: {language}. Write and revise the novel's prose in this language unless the author explicitly asks for another; the language of the interface or of the conversation does not change it."

/** Where a novel is counted otherwise than the model would take it, which hears of words in English and of 字数 in Chinese. */
export const OTHER_LENGTHS = {
  'zh-CN': '这部作品的篇幅按词算：凡是说字数的地方，都是词数。',
  'en-US':
    'The length of this novel is counted in characters: wherever a number of words is given or asked for, it is one of characters.',
} as const

/** A novel's record names its genre in Chinese. Authors choose it by these short names; what has none is their own. */
export const ENGLISH_GENRES: Partial<Record<ProjectGenre, string>> = {
  玄幻修真: 'fantasy',
  都市异能: 'urban',
  赛博朋克: 'cyberpunk',
  悬疑惊悚: 'suspense',
  科幻星际: 'sci-fi',
  古代言情: 'romance',
  冒险: 'adventure',
  历史: 'history',
  克苏鲁: 'Cthulhu mythos',
  轻小说: 'light novel',
}
