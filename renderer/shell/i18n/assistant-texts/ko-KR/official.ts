/*
 * Holds the Korean texts for official reports and templates beside the user's own: filter labels,
 * sign-in and empty notices, load failures, and copying a template.
 */
import type { official as source } from '../zh-CN/official.ts'

/**
 * The reports.official and reports.one keys carry equal text in Korean but stay separate because
 * the zh-CN key list demands both. The readOnly text tells users to copy a template before editing
 * it.
 */
export const official = {
  'official.origin': '출처',
  'official.reports.all': '모든 보고서',
  'official.reports.mine': '내 보고서',
  'official.reports.official': '공식 보고서',
  'official.reports.one': '공식 보고서',
  'official.reports.partial': '일부 공식 보고서가 빠져 있을 수 있습니다.',
  'official.reports.unavailable': '공식 보고서를 읽을 수 없습니다. 잠시 후 다시 시도하세요.',
  'official.reports.openFailed': '이 공식 보고서를 열 수 없습니다. 잠시 후 다시 시도하세요.',
  'official.templates.mine': '내 템플릿',
  'official.templates.official': '공식 템플릿',
  'official.templates.signIn': '로그인하면 공식 템플릿을 볼 수 있습니다.',
  'official.templates.unavailable': '공식 템플릿을 읽을 수 없습니다. 잠시 후 다시 시도하세요.',
  'official.templates.empty': '공식 템플릿이 아직 없습니다.',
  'official.templates.ofReport': '이 보고서로 만든 창작 템플릿',
  'official.templates.copy': '내 템플릿에 복사',
  'official.templates.readOnly': '고치려면 먼저 복사하세요.',
  'official.templates.copyFailed': '이 템플릿을 복사할 수 없습니다. 잠시 후 다시 시도하세요.',
} satisfies Record<keyof typeof source, string>
