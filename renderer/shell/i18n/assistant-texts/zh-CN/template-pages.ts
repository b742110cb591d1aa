/**
 * Chinese texts for the template list, including its empty and failed states.
 */
export const templatePages = {
  'templates.create': '新模板',
  'templates.list.search': '搜索模板',
  'templates.list.empty': '还没有模板。模板写下一部小说的设计，换几个名字就能再写一部。',
  'templates.list.noMatches': '没有找到模板。',
  'templates.list.failed': '模板没有读出来。',
}
