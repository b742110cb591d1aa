/*
 * Words the Korean template list: creating, searching, and its empty, no-match and failed states.
 */
import type { templatePages as source } from '../zh-CN/template-pages.ts'

/**
 * empty means no templates exist and noMatches that a search found none.
 */
export const templatePages = {
  'templates.create': '새 템플릿',
  'templates.list.search': '템플릿 검색',
  'templates.list.empty':
    '아직 템플릿이 없습니다. 템플릿은 소설의 설계입니다. 이름 몇 개만 바꾸면 다른 작품을 시작할 수 있습니다.',
  'templates.list.noMatches': '템플릿을 찾지 못했습니다.',
  'templates.list.failed': '템플릿을 읽지 못했습니다.',
} satisfies Record<keyof typeof source, string>
