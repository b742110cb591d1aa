/** What authors read in the place of a shipped skill's name, in Chinese and in English. */
export const SHIPPED_NAMES: Readonly<Record<string, readonly [string, string]>> = {
  'create-novel': ['创建新小说', 'Create a novel'],
  'create-skill': ['创建技能', 'Create a skill'],
  deconstruct: ['拆书', 'Deconstruct a book'],
  'chapter-plan': ['章节计划', 'Chapter plan'],
  'chapter-sync': ['更新故事记录', 'Update the story record'],
  'implement-chapter-plan': ['写正文', 'Write a chapter'],
  'prose-craft': ['正文手艺', 'Prose craft'],
  'revision-critic': ['审读与修改', 'Critique and revise'],
  'story-architect': ['故事结构', 'Story structure'],
  'style-voice-keeper': ['照旧章的声音写', 'Keep the voice'],
  'style-hardboiled-crisp': ['冷硬利落', 'Hardboiled'],
  'style-plain-realism': ['平实写实', 'Plain realism'],
  'style-cinematic-montage': ['电影蒙太奇', 'Cinematic montage'],
  'style-classical-refined': ['古典雅致', 'Classical'],
  'style-lyrical-flowing': ['抒情流动', 'Lyrical'],
  'style-web-novel-fast': ['网文快节奏', 'Fast web novel'],
}
