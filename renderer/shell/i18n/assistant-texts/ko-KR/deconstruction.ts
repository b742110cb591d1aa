/*
 * Supplies the Korean texts for taking a work apart: tips on what to bring and what to ask for,
 * then labels for steps on the study report and the writing template. The zh-CN table is imported
 * as a type only, so it fixes the key list without being loaded at run time.
 */
import type { deconstruction as source } from '../zh-CN/deconstruction.ts'

/**
 * Keys come from two families, deconstruction.tips.* and ai.assistant.deconstruction.*, so a new
 * text belongs here because the zh-CN table has it, not because of its prefix.
 */
export const deconstruction = {
  'deconstruction.tips.title': '작품 분석 전에',
  'deconstruction.tips.materialsLabel': '준비할 것',
  'deconstruction.tips.localRecommendation': '책 전체가 담긴 파일이 가장 좋습니다.',
  'deconstruction.tips.materials': '일부만 있으면 보고서도 그 부분만 다룹니다.',
  'deconstruction.tips.focusLabel': '보고 싶은 것',
  'deconstruction.tips.focus': '도입부로 끌어들이는 법, 인물을 살리는 법처럼 배우고 싶은 것을 적어 주세요.',
  'deconstruction.tips.webNotice':
    '웹에 있는 책은 온전하지 않을 때가 많습니다. 어디까지 읽었는지 보고서에 적힙니다.',
  'ai.assistant.deconstruction.saveDraft': '연구 보고서 초안 쓰기',
  'ai.assistant.deconstruction.publish': '연구 보고서 마무리',
  'ai.assistant.deconstruction.review': '연구 보고서 살펴보기',
  'ai.assistant.deconstruction.templateBegin': '창작 템플릿 쓰기 시작',
  'ai.assistant.deconstruction.templateEdit': '창작 템플릿 바꾸기',
  'ai.assistant.deconstruction.templatePublish': '창작 템플릿 저장',
  'ai.assistant.deconstruction.mechanismSave': '템플릿에 방법 적기',
  'ai.assistant.deconstruction.componentSave': '템플릿에 더하기',
  'ai.assistant.deconstruction.componentRemove': '템플릿에서 빼기',
  'ai.assistant.deconstruction.componentRead': '템플릿 내용 보기',
} satisfies Record<keyof typeof source, string>
