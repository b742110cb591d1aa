/*
 * Korean texts for the feature tour, the tips on getting better writing from the assistant, and
 * the writing pets.
 */
import type { guide as source } from '../zh-CN/guide.ts'

/**
 * The summary names rules, skills, material, outline and foreshadowing, the same five topics as
 * the aiQuality tips. The tour text also states five steps in words.
 */
export const guide = {
  'tour.help.aria': '이 페이지 안내',
  'tour.settings.title': '기능 둘러보기',
  'tour.settings.desc': '책장부터 설정까지 다섯 단계입니다.',
  'tour.settings.action': '시작',
  'tour.settings.keywords': '안내 도움말 튜토리얼 소개',
  'tour.aiQuality.title': '도우미가 더 잘 쓰게 하려면',
  'tour.aiQuality.settings.desc': '규칙, 스킬, 자료, 개요, 복선을 한마디씩.',
  'tour.aiQuality.settings.action': '열기',
  'aiQuality.rules': '인칭, 시점, 쓰지 말아야 할 말. 도우미가 모든 문장에서 지킵니다.',
  'aiQuality.skills': '쓰는 방식을 한 번 적어 두면 다시 설명하지 않아도 됩니다.',
  'aiQuality.assets': '누군가를 쓰기 전에 도우미는 그 핵심 설정을 먼저 읽습니다.',
  'aiQuality.outline': '도우미는 회차를 쓰기 전에 개요를 읽고 이야기가 어디로 가는지 압니다.',
  'aiQuality.foreshadow': '독자가 기다리는 것을 도우미가 때맞춰 떠올립니다.',
  'pets.title': '집필 펫',
  'pets.keywords': '펫 친구 고양이 개 토끼 휴식',
} satisfies Record<keyof typeof source, string>
