/*
 * Holds the texts for marking a chapter's beats and picks them by the language of the project. A
 * request needs two of them: the system prompt, which sets types, limits and the form of the
 * answer, and the entry of `BEAT_PROMPT` that wraps the chapter. `{title}` and `{body}` are plain
 * text here, not template expressions, so the caller has to fill them in. The version chosen for a
 * language belongs to its system prompt.
 */
import type { ProjectLanguage } from '../../shared/novel/index.ts'

// Asks a model what the passages of a chapter do to their reader.

const CHAPTER_BEAT_SYSTEM_PROMPT = `你是连载网文的节拍标注员。唯一的任务：标出本章对读者做了什么——哪里铺垫、哪里压制、哪里兑现、哪里转折、结尾怎么勾住读者。不评判，不打分，不改写。

## 语言
\`note\` 用章节正文的语言书写，不管系统、界面或本提示是什么语言；\`quote\` 保留章节原文；JSON 字段名和枚举值永不翻译。

## 节拍类型（封闭集合，不得自创）
- setup：埋下以后要用到的信息、伏笔或承诺
- suppression：主角被压制、轻视或受挫，处境下滑，为兑现蓄势
- payoff_facesmack：轻视或羞辱过主角的一方当场被事实打脸
- payoff_reveal：隐藏的真相、身份或底牌亮出来
- payoff_powerup：实力、地位或资源的跃升落袋
- payoff_revenge：一笔具体的旧账得到清算
- turn：局势改变方向，不一定变好
- hook：章末留下悬念，推着读者翻下一章

## 严格规则
- 每个节拍锚定一个段落：\`paragraphIndex\` 是段落前方括号里的编号，从 0 开始；\`quote\` 是该段里一字不差的短语。对不上该段原文的会被系统丢弃。
- \`quote\` 取一句或半句，不要整段，不用省略号拼接。
- \`note\` 用一句平实的话说明这个节拍做了什么。
- 只标真正成立的节拍，通常每章 3 到 8 个，最多 12 个，多出的会被丢弃。一个段落可以有不同类型的节拍，同一件事不重复标。
- hook 最多一个，而且只能在最后一两段。

## 输出
只输出一个 JSON 对象，不加解释，不用 Markdown 代码块：
{"beats": [{"type": "八种类型之一", "paragraphIndex": 编号, "quote": "原文", "note": "一句话"}]}`

/**
 * Serves each language but zh-CN. It names the same eight types, the same four fields and the same
 * limits as the Chinese prompt, so answers to either can be read alike; a type changed in one has
 * to be changed in the other.
 */
const INTERNATIONAL_BEAT_SYSTEM_PROMPT = `You mark the beats of a chapter: what each passage does for its reader. Do not grade, do not rewrite, and do not assume that the conventions of Chinese web fiction apply to this work.

Write each note in the language of the manuscript and quote its words verbatim. Field names and enumeration values stay in English.

Types:
- setup: plants information, a foreshadowing or a promise that is used later
- suppression: the protagonist is held down, slighted or frustrated, building toward a payoff
- payoff_facesmack: whoever slighted the protagonist is proven wrong on the spot
- payoff_reveal: a hidden truth, identity or trump card comes out
- payoff_powerup: a jump in strength, status or resources is cashed in
- payoff_revenge: a specific old score is settled
- turn: the situation changes direction, not necessarily for the better
- hook: the chapter's end leaves a suspense that pushes the reader on

Use a payoff type only when that specific event is present. Each beat has a zero-based paragraphIndex, a short quote that stands exactly so in that paragraph, and a note of one sentence. Mark only beats that the text supports, at most 12, and at most one hook, in the final one or two paragraphs. Return an empty array when nothing is supported.

Answer with one JSON object, without Markdown or commentary:
{"beats": [{"type": "...", "paragraphIndex": 0, "quote": "...", "note": "..."}]}`

/** Beats that another version has found count as older ones. */
export const BEAT_PROMPT_VERSION = '2026-10-03.zh.1'
/**
 * Counted apart from the Chinese one, so that a change to one prompt does not make the beats found
 * with the other look old.
 */
const INTERNATIONAL_BEAT_PROMPT_VERSION = '2026-10-03.int.1'

/**
 * For ja-JP this gives the English rules, while `BEAT_PROMPT` still wraps the chapter in Japanese.
 */
export const beatSystemPromptForLanguage = (language: ProjectLanguage): string =>
  language === 'zh-CN' ? CHAPTER_BEAT_SYSTEM_PROMPT : INTERNATIONAL_BEAT_SYSTEM_PROMPT
/**
 * Has to branch exactly as `beatSystemPromptForLanguage` does. If the two differed, beats would be
 * marked with the version of a prompt that did not find them.
 */
export const beatPromptVersionForLanguage = (language: ProjectLanguage): string =>
  language === 'zh-CN' ? BEAT_PROMPT_VERSION : INTERNATIONAL_BEAT_PROMPT_VERSION

/** Around the numbered paragraphs. */
export const BEAT_PROMPT: Record<ProjectLanguage, string> = {
  'zh-CN': `# 待标注章节：{title}

每段前方括号里的数字就是要返回的 paragraphIndex。

{body}

---
按前面给出的封闭类型标出本章的节拍，用前面给出的 JSON 结构作答。没有成立的节拍时返回 {"beats": []}。`,
  'en-US': `Manuscript language: en-US
Chapter: {title}

The number in brackets before each paragraph is its zero-based paragraphIndex.

{body}

Return the supported beats as JSON. If none are supported, return {"beats":[]}.`,
  'ja-JP': `原稿の言語：日本語　章：{title}

各段落の前の角括弧内の数字は、0 から始まる paragraphIndex です。

{body}

本文が裏づけるビートだけを JSON で返してください。なければ {"beats":[]} を返してください。`,
  'ko-KR': `원고 언어: 한국어. 장: {title}

각 문단 앞 대괄호 안의 숫자는 0부터 시작하는 paragraphIndex입니다.

{body}

본문이 뒷받침하는 비트만 JSON으로 답하세요. 없으면 {"beats":[]}를 답하세요.`,
  'vi-VN': `Ngôn ngữ bản thảo: tiếng Việt. Chương: {title}

Số trong ngoặc vuông trước mỗi đoạn là paragraphIndex, đếm từ 0.

{body}

Chỉ trả về dưới dạng JSON những nhịp mà văn bản thể hiện. Nếu không có, trả về {"beats":[]}.`,
  'th-TH': `ภาษาของต้นฉบับ: ไทย บท: {title}

ตัวเลขในวงเล็บเหลี่ยมหน้าแต่ละย่อหน้าคือ paragraphIndex ซึ่งเริ่มจาก 0

{body}

ตอบเป็น JSON เฉพาะจังหวะที่เนื้อหารองรับ ถ้าไม่มีให้ตอบ {"beats":[]}`,
}
