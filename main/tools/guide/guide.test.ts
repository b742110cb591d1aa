/*
 * Checks the guide through its two entry points: guideIn, which builds the pages of a locale, and
 * searchProductGuide, which ranks them. A table of queries pins the page that must come first, so
 * a change to the articles or to the weights of the search shows here. The other tests read the
 * rendered content.
 */
import { expect, test } from 'vitest'
import { GUIDE_LOCALES, guideIn } from './pages.ts'
import { searchProductGuide } from './search.ts'

// The ja-JP rows look for Japanese words in articles whose prose is English, so they depend on the
// screen names that were filled in. "DAILY GÖAL" depends on the folding of capitals and accents.
test.each([
  ['en', 'daily goal', 'daily-goal'],
  ['en', 'restore deleted chapter', 'trash'],
  ['en', 'How do I export my novel?', 'export'],
  ['en', 'Why are some words underlined?', 'prose-marks'],
  ['zh-CN', '禁用词', 'prose-marks'],
  ['en', 'Import my manuscript from Word', 'import'],
  ['en', 'cover picture', 'cover'],
  ['en', 'How far has my novel come?', 'work-home'],
  ['en', 'keyboard shortcuts', 'shortcuts'],
  ['en', 'notifications', 'notifications'],
  ['en', 'How do I sign out?', 'account'],
  ['en', 'search the web', 'web'],
  ['zh-CN', '上网查资料', 'web'],
  ['en', 'take a book apart', 'deconstruct'],
  ['en', 'popular books', 'rankings'],
  ['zh-CN', '热门榜单', 'rankings'],
  ['zh-CN', '拆书', 'deconstruct'],
  ['en', 'What does my model provider read of my novel?', 'own-key'],
  ['zh-CN', '怎么导出小说', 'export'],
  ['ja-JP', '書き出す', 'export'],
  ['zh-CN', '每日字数目标在哪里设', 'daily-goal'],
  ['zh-CN', '深色', 'appearance'],
  ['ja-JP', 'ゴミ箱', 'trash'],
  ['en', 'DAILY GÖAL', 'daily-goal'],
  ['en', 'How do I give my novel a writing style?', 'writing-style'],
  ['zh-CN', '文风', 'writing-style'],
  ['en', 'writing rules', 'novel-rules'],
  ['en', 'outline', 'outline'],
  ['zh-CN', '伏笔', 'plotlines'],
  ['zh-CN', '写作规则', 'novel-rules'],
  ['ja-JP', 'スキル', 'skills'],
  ['en', 'How do I add an author’s note for readers?', 'chapter-notes'],
  ['zh-CN', '朗读', 'reading-aloud'],
  ['en', 'dictate a chapter', 'reading-aloud'],
  ['en', 'show me around', 'tours'],
  ['en', 'How to change the order of chapters?', 'limits'],
  ['en', 'italics', 'limits'],
  ['en', 'print', 'limits'],
  ['zh-CN', '怎么调整章节顺序', 'limits'],
  ['en', 'Can I make a backup?', 'backup'],
  ['zh-CN', '怎么备份', 'backup'],
] as const)('in %s "%s" is answered by the page %s', (locale, query, path) => {
  // Without a hit, best is undefined and the comparison fails with the expected path in its
  // message.
  const [best] = searchProductGuide(guideIn(locale).pages, query, locale)
  expect(best?.page.path).toBe(path)
})

test('a page says which model is good for what, and another what a provider reads', () => {
  const { pages } = guideIn('en')
  const contentOf = (id: string) => pages.find(({ path }) => path === id)?.content
  // The blank line pins that heading and strength are separate blocks.
  expect(contentOf('model-providers')).toContain(
    '### **Small jobs** (anything small and fast, one on this computer)\n\nStrength: titles',
  )
  expect(contentOf('own-key')).toContain('- **API Key**: any word — such a server asks for none')
  expect(contentOf('own-key')).toContain('[OpenRouter](https://openrouter.ai/keys)')
})

test('every page names what its reader sees, and each name is there', () => {
  // A key without a name comes out as "undefined", and a placeholder that the pattern did not
  // match keeps its braces.
  for (const locale of GUIDE_LOCALES)
    for (const { content } of guideIn(locale).pages) expect(content).not.toMatch(/undefined|[{}]/)
  expect(
    guideIn('ja-JP')
      .pages.map(({ content }) => content)
      .join(),
  ).toContain('**ホーム**')
})
