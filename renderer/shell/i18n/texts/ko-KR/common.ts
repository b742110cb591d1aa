/*
 * Korean texts shared across screens: the crash page, common buttons, general errors and paging.
 * The error keys name kinds of failure, and each text suggests what to check or do next where
 * there is something.
 */
import type { common as source } from '../zh-CN/common.ts'

/**
 * Two paging labels carry the assets.batch prefix although they live here. A {page} of 3 reads
 * 3페이지.
 */
export const common = {
  'app.crash.title': '페이지에 문제가 생겼습니다',
  'app.crash.body': '저장된 글은 모두 안전합니다. 다시 불러오면 이어서 쓸 수 있습니다.',
  'app.crash.reload': '다시 불러오기',
  'common.loading': '불러오는 중',
  'common.close': '닫기',
  'common.cancel': '취소',
  'common.retry': '다시 시도',
  'common.error.auth': '다시 로그인해 주세요.',
  'common.error.network': '서버에 연결할 수 없습니다. 네트워크를 확인한 뒤 다시 시도해 주세요.',
  'common.error.rateLimited': '요청이 너무 많습니다. 잠시 후 다시 시도해 주세요.',
  'common.error.notFound': '항목을 찾을 수 없습니다. 삭제되었을 수 있습니다.',
  'common.error.conflict': '그사이 내용이 바뀌었습니다. 새로 고친 뒤 다시 시도해 주세요.',
  'common.error.validation': '입력한 내용이 올바르지 않습니다. 확인해 주세요.',
  'common.error.provider': '모델 서비스가 응답하지 않습니다. 모델 설정을 확인해 주세요.',
  'common.error.server': '문제가 생겼습니다. 잠시 후 다시 시도해 주세요.',
  'common.pagination': '페이지',
  'common.pageNumber': '{page}페이지',
  'assets.batch.previousPage': '이전 페이지',
  'assets.batch.nextPage': '다음 페이지',
} satisfies Record<keyof typeof source, string>
