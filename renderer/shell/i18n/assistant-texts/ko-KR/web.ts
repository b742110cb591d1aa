/*
 * Holds the Korean texts for reading web pages: failure reasons for a fetch and the progress
 * states of a page in the report reader.
 */
import type { web as source } from '../zh-CN/web.ts'

/**
 * The errorBlocked text says the address isn't on the public web, which sets it apart from
 * errorNetwork, where the site couldn't be reached.
 */
export const web = {
  'ai.assistant.webSource.failed': '읽지 못했습니다',
  'ai.assistant.tool.empty': '찾지 못했습니다.',
  'ai.assistant.tool.webFetch.pageCount': '페이지 {count}개',
  'ai.assistant.tool.webFetch.errorAborted': '읽기가 중지되었습니다.',
  'ai.assistant.tool.webFetch.errorTimeout': '페이지가 너무 오래 응답하지 않았습니다.',
  'ai.assistant.tool.webFetch.errorBlocked': '공개된 웹 주소가 아니어서 도우미가 읽지 않습니다.',
  'ai.assistant.tool.webFetch.errorUnsupported': '웹페이지도 텍스트도 아닙니다.',
  'ai.assistant.tool.webFetch.errorNetwork': '사이트에 연결하지 못했습니다.',
  'reportReader.fetch.queued': '대기 중',
  'reportReader.fetch.fetching': '읽는 중',
  'reportReader.fetch.retrying': '다시 시도 중',
  'reportReader.fetch.browser': '브라우저로 읽는 중',
  'reportReader.fetch.success': '읽음',
  'reportReader.fetch.error': '읽지 못했습니다',
  'reportReader.fetch.cancelled': '중지됨',
} satisfies Record<keyof typeof source, string>
