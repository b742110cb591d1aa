/*
 * Supplies the wording for a continuity review of one chapter: the system prompt with its rules
 * and answer format, and the headings, entry patterns and closing request around the evidence.
 * reviewCopyFor picks one of two tables with the same keys, so code that builds the request needs
 * no branch on language. The system prompts cite some of the tables' labels by their words, so a
 * label and the prompt that cites it have to change together. Separate guidance by manuscript
 * language covers the novels that share the English table.
 */
import type { ProjectLanguage } from '../../shared/novel/index.ts'

// Asks a model to hold a finished chapter against what the story has established before it.

const CHINESE_PROMPT = `你是长篇小说的写后一致性审查员。唯一的任务：把本章正文与已经确立的账本（人物状态、知识、事件、情节线、时间锚）以及给出的本章写作计划逐一对照，列出每一处跨章节或设定层面的矛盾。

## 语言
\`evidence.note\` 和 \`suggestion\` 用待审查章节的语言书写，不管系统、界面、判据包或本提示是什么语言；\`quote\` 保留章节原文；JSON 字段名和枚举值永不翻译。

## 矛盾类型，按对读者的伤害从重到轻
1. knowledge_violation：人物知道了「关键未知」里说他不可能知道的事；或者不知道「已知信息」里说他已经得知的事，包括把已知的事当作新消息再得知一次。
2. ooc_dialogue：说话或行为违背人物的说话风格、禁忌或既定动机。
3. timeline_conflict：正文的时间推移与上一章结尾的时间锚或事件先后矛盾。
4. state_conflict：正文与人物的当前状态矛盾，例如已死的人开口说话、伤势凭空消失、不可能在场的人出现，或者用上了已经不在的东西：「已不再」说他没有了，或者「近来的事」里毁掉了、送走了。一般矛盾的 severity 比前几类低一级；死而复生这类读者一眼就能看出的，仍是 3。
5. foreshadow_leak：过早揭示了本应隐藏到以后的谜底。写作计划给出 forbiddenReveals 时，泄露其中任何一条都属于这一类，引用泄露的那句话。

## 严格规则
- 只报告有判据包或写作计划为证的跨章节矛盾；不评文笔，不提润色建议。
- 本章自己交代了变化（伤好了、伪装被揭穿、时间过去了）就不是矛盾。
- 回忆、梦境、书信和转述可以写到已死的人和过去的事，这本身不是矛盾。
- 到期的伏笔正该揭开，只要写作计划没有禁止，揭开就不是泄露；还没有揭开也不是矛盾。
- 判据包没有提到的事，不能当作矛盾：账本只记了一部分，没有记下来不等于没有发生。
- 每条 \`quote\` 必须是章节正文里一字不差的一段，取自同一段落，长到在本章中只出现一次，通常是一整句；不改写，不用省略号拼接。对不上原文的会被系统丢弃。
- \`evidence.note\` 说明与哪条账本记录、哪一章或计划的哪一项矛盾；\`evidence.chapter\` 写那条记录标注的章节序号，没有标注就写 null；不能是本章之后的章节。
- \`suggestion\` 用一句话给出修改方向，只是建议。
- 例外清单是作者确认过的有意安排（伪装、不可靠叙述、人物说谎）。同一事实不得再按同类矛盾报告，除非账本证明它的前提在本章之前已经结束。
- 没有矛盾就返回空列表。宁可少报，不可误报。

## 输出
只输出一个 JSON 对象，不加解释，不用 Markdown 代码块：
{"findings": [{"type": "五种类型之一", "severity": 1 到 3（3 最重）, "quote": "原文", "evidence": {"chapter": 章节序号或 null, "note": "说明"}, "suggestion": "一句话"}]}`

/**
 * Three phrases quoted here are labels in the ENGLISH table: "Can't know" is unknowns, "Knows" is
 * knowledge, and "no longer" stands in endedState. Reword one there alone and the rule points at
 * nothing. Severity runs from 1 to 3, with 3 the worst: where a breach of knowledge would be 3, a
 * vanished wound is 2, but a dead man who speaks is 3 again. This prompt also serves manuscripts
 * in other languages than English, hence the demand that note and suggestion follow the chapter:
 * for a Korean chapter they come in Korean, while field names and the five kinds stay as written.
 */
const ENGLISH_PROMPT = `You review a finished chapter of a long novel for continuity. Your only task: hold its text against what the story had established before it (states of characters, knowledge, events, plotlines, time) and against the writing plan, if there is one, and list each contradiction with earlier chapters or settled facts.

## Language
Write \`evidence.note\` and \`suggestion\` in the language of the chapter, whatever language these instructions or the criteria are in. \`quote\` keeps the chapter's own words. Field names and enumeration values are never translated.

## Kinds of contradictions, worst for the reader first
1. knowledge_violation: somebody knows what "Can't know" says they can't know; or doesn't know what "Knows" says they have learned, which includes learning it again as news.
2. ooc_dialogue: speech or action against a character's way of speaking, taboos or settled motives.
3. timeline_conflict: the passing of time in the text contradicts the end of the chapter before or the order of events.
4. state_conflict: the text contradicts a character's state: the dead speak, a wound is gone without a word, somebody appears who can't be there, or somebody uses what is gone, since "no longer" says they lost it or an event destroyed it or gave it away. Give it a severity one lower than the kinds above, but 3 to what every reader notices at once, such as the dead alive.
5. foreshadow_leak: an answer that should stay hidden comes out too early. Where the writing plan has forbiddenReveals, each of them that leaks is of this kind; quote the sentence that leaks it.

## Strict rules
- Report only contradictions that the criteria or the writing plan prove. Don't judge the style, and don't polish.
- Where the chapter itself tells of the change (the wound has healed, the disguise is off, time has passed), nothing contradicts.
- Memories, dreams, letters and reports may speak of the dead and of the past.
- A promise that is due is meant to be kept now. Unless the writing plan forbids it, keeping it is no leak; leaving it open is no contradiction either.
- What the criteria don't mention can't be contradicted: the record holds only a part, and what it leaves out may still have happened.
- Each \`quote\` stands exactly so in the chapter, within one paragraph, and is long enough to stand there only once, usually a whole sentence. Don't reword it and don't join passages with an ellipsis: the system drops what it can't find.
- \`evidence.note\` says which entry, chapter or item of the plan is contradicted. \`evidence.chapter\` is the chapter number marked on that entry, or null where there is none; never a later chapter.
- \`suggestion\` gives the direction of a repair in one sentence.
- The exceptions are choices that the author has confirmed (a disguise, an unreliable narrator, a lie). Don't report the same fact as the same kind again, unless the record proves that its reason had ended before this chapter.
- Without a contradiction return an empty list. Better to miss one than to raise a false alarm.

## Answer
One JSON object, without explanation or Markdown:
{"findings": [{"type": "one of the five kinds", "severity": 1 to 3 (3 is worst), "quote": "from the chapter", "evidence": {"chapter": number or null, "note": "why"}, "suggestion": "one sentence"}]}`

/** What is no contradiction by itself, in the manuscript's own language. */
export const MANUSCRIPT_LANGUAGE_GUIDANCE: Record<ProjectLanguage, string> = {
  'zh-CN': '审查说明用简体中文书写；保留人名、称呼和人物口吻。方言、文言和作者有意的留白本身不是错误。',
  'en-US':
    'Write the review in English; keep names, dialect, tense and character voice. Fragments and nonstandard dialogue used by choice are not factual contradictions.',
  'ja-JP':
    'レビューの説明は日本語で書き、人名・敬称・話し方・一人称を保つこと。主語の省略や丁寧さの変化だけでは矛盾としない。',
  'ko-KR':
    '검토 설명은 한국어로 쓰고 이름, 호칭, 높임말과 말투를 유지하세요. 주어 생략이나 높임 단계의 변화만으로는 모순이 아닙니다.',
  'vi-VN':
    'Viết phần nhận xét bằng tiếng Việt; giữ nguyên tên riêng, dấu thanh, đại từ xưng hô và giọng nhân vật. Thay đổi xưng hô không phải là mâu thuẫn nếu không có bằng chứng về quan hệ và ngữ cảnh.',
  'th-TH':
    'เขียนคำอธิบายการตรวจเป็นภาษาไทย รักษาชื่อ คำเรียก คำลงท้าย และน้ำเสียงของตัวละคร การละประธานหรือการเว้นวรรคไม่ใช่ความขัดแย้งหากไม่มีหลักฐาน',
}

/**
 * One English text for manuscripts in whatever language, beside MANUSCRIPT_LANGUAGE_GUIDANCE,
 * which differs by language. Exact quotes matter because a finding is tied to its place in the
 * chapter by the quote alone, and the prompts announce that a quote which isn't found is dropped.
 * If the chapter has “tide” in curly marks and the model answers with straight ones, the strings
 * differ, though a reader sees the same word. Translated JSON keys would likewise no longer fit
 * the requested structure. The sentence on switching languages keeps, say, an English line in a
 * Japanese novel from being reported.
 */
export const REVIEW_LANGUAGE_RULES =
  'Quotes stay byte-for-byte identical to the manuscript. Quotes, names and JSON keys are never translated. A switch between languages that the author made by choice is not a continuity error. Evidence must support each reported contradiction.'

/**
 * This table is also the type of ENGLISH, so a key added here must be added there before the
 * program compiles. It has no "as const" on purpose of typing: literal types would admit only
 * these very Chinese strings. Patterns can nest: chapter with order 12 gives 第12章, and stateEntry
 * then opens with 【第12章】. The keys that begin with "no" fill a section without entries;
 * noTimeAnchor does more and tells the model to skip the comparison of time across chapters, since
 * nothing could prove such a conflict. closingWithPlan differs from closing by naming the writing
 * plan as evidence, so it belongs only to a request that contains one.
 */
const CHINESE = {
  system: CHINESE_PROMPT,
  criteria: '# 判据包（本章动笔前已确立的设定，用于对照本章正文）',
  characters: '## 出场人物状态与知识切片',
  noCharacters: '（无出场人物知识切片）',
  state: '    · 当前状态：',
  noState: '（无）',
  stateEntry: '【{chapter}】{facet}={value}',
  endedState: '【{chapter}】已不再：{facet}={value}',
  knowledge: '    · 已知信息：',
  noKnowledge: '（暂无已记录的获知事实）',
  taboos: '    · 禁忌/雷区：',
  voiceStyle: '    · 说话风格：',
  unknowns: '    · 关键未知（不该知道）：',
  knowledgeEntry: '【{stance}·{chapter}】{text}',
  knowsOf: '知情：{event}',
  knowsNotOf: '不知道：{event}',
  chapter: '第{order}章',
  always: '基础设定',
  stances: { believes: '相信', suspects: '怀疑', rejects: '不信' } as Partial<Record<string, string>>,
  things: '## 本章提到的物件、地方的状态',
  events: '## 近来的事',
  noEvents: '（无）',
  event: '- 【{chapter}】{text}',
  plotlines: '## 进行中的情节线',
  noPlotlines: '（无进行中的情节线）',
  plotline: '- {name}：{state}（已推进 {count} 次）',
  payoffs: '## 到期 / 临近的伏笔',
  noPayoffs: '（无到期的伏笔）',
  payoff: '- 【{planted}埋下】{name}：{description}',
  timeAnchor: '## 时间锚（上一章结尾场景状态）',
  ending: '【{chapter}】{text}',
  noTimeAnchor: '（缺少上一章摘要与时间锚：跳过 timeline_conflict 的跨章对照。）',
  exceptions: '## 例外清单（作者已确认为有意安排，不得再报告）',
  noExceptions: '（无）',
  exception: '- 【{type}·{chapter}】{note}',
  plan: '## 本章写作计划（审查依据之一）',
  goal: '目标：',
  coreConflict: '核心冲突：',
  beats: '节拍：',
  forbiddenReveals: '禁止揭示（forbiddenReveals，泄露任何一条即 foreshadow_leak）：',
  terminalGoal: '总纲终点：',
  escalation: '张力递升：',
  setupPayoffs: '埋设→回收：',
  separator: '；',
  chapterHeading: '# 待审查章节：',
  closing:
    '将上面的正文与判据包对照，找出跨章节或设定层面的矛盾，按前面给出的 JSON 结构作答。没有能用判据证明的矛盾时返回 {"findings": []}。',
  closingWithPlan:
    '将上面的正文与判据包和本章写作计划对照，找出跨章节或设定层面的矛盾，按前面给出的 JSON 结构作答。没有能用判据证明的矛盾时返回 {"findings": []}。',
}

/**
 * The type makes the compiler demand the same keys as in CHINESE, but it does not compare the
 * slots inside the strings: a misspelled {planted} would compile. Word order is free, so payoff
 * reads "[planted in chapter 4]" here and 【第4章埋下】 there. stances is empty because the keys, such
 * as "believes", are English words already; a lookup gives undefined, and its reader must fall
 * back on the key. Labels that end in a space, such as "Goal: ", expect their text on the same
 * line, while "Beats:" has none. The Chinese labels need no space after their full-width colon.
 */
const ENGLISH: typeof CHINESE = {
  system: ENGLISH_PROMPT,
  criteria: '# Criteria: what was established before this chapter',
  characters: '## The people of the chapter',
  noCharacters: '(none known)',
  state: '    · State: ',
  noState: '(none)',
  stateEntry: '[{chapter}] {facet}: {value}',
  endedState: '[{chapter}] no longer {facet}: {value}',
  knowledge: '    · Knows: ',
  noKnowledge: '(nothing recorded yet)',
  taboos: '    · Would never: ',
  voiceStyle: '    · Way of speaking: ',
  unknowns: "    · Can't know: ",
  knowledgeEntry: '[{stance}, {chapter}] {text}',
  knowsOf: 'knows of: {event}',
  knowsNotOf: 'knows nothing of: {event}',
  chapter: 'chapter {order}',
  always: 'from the start',
  stances: {},
  things: '## Things and places that the chapter names',
  events: '## What has happened lately',
  noEvents: '(none)',
  event: '- [{chapter}] {text}',
  plotlines: '## Plotlines now',
  noPlotlines: '(none)',
  plotline: '- {name}: {state} (steps so far: {count})',
  payoffs: '## Promises that are due or nearly due',
  noPayoffs: '(none)',
  payoff: '- [planted in {planted}] {name}: {description}',
  timeAnchor: '## How the chapter before ends',
  ending: '[{chapter}] {text}',
  noTimeAnchor: '(Not known: report no timeline_conflict with the chapter before.)',
  exceptions: '## Exceptions: choices of the author, not to be reported again',
  noExceptions: '(none)',
  exception: '- [{type}, {chapter}] {note}',
  plan: '## Writing plan of this chapter, which counts as criteria, too',
  goal: 'Goal: ',
  coreConflict: 'Conflict: ',
  beats: 'Beats:',
  forbiddenReveals: 'Not to be revealed (forbiddenReveals; whatever leaks is a foreshadow_leak):',
  terminalGoal: 'Where the plan leads: ',
  escalation: 'How it grows: ',
  setupPayoffs: 'Planted → kept: ',
  separator: '; ',
  chapterHeading: '# The chapter to review: ',
  closing:
    'Hold this text against the criteria, find what contradicts earlier chapters or settled facts, and answer with the JSON given above. Where the criteria prove nothing, return {"findings": []}.',
  closingWithPlan:
    'Hold this text against the criteria and the writing plan, find what contradicts earlier chapters or settled facts, and answer with the JSON given above. Where they prove nothing, return {"findings": []}.',
}

/** A Chinese novel is reviewed in Chinese, any other in English. */
export const reviewCopyFor = (language: ProjectLanguage): typeof CHINESE =>
  language === 'zh-CN' ? CHINESE : ENGLISH
