/*
 * Vietnamese texts for reading web pages: the outcome of a single fetch, and the progress of each
 * source in the report reader.
 */
import type { web as source } from '../zh-CN/web.ts'

/**
 * errorBlocked says that the assistant does not read addresses outside the public web, so it
 * should not sound like a connection fault, which errorNetwork covers. The reader's states are
 * lower-case fragments; success, error and cancelled are its final ones.
 */
export const web = {
  'ai.assistant.webSource.failed': 'Không đọc được',
  'ai.assistant.tool.empty': 'Không tìm thấy gì.',
  'ai.assistant.tool.webFetch.pageCount': '{count} trang',
  'ai.assistant.tool.webFetch.errorAborted': 'Việc đọc đã dừng.',
  'ai.assistant.tool.webFetch.errorTimeout': 'Trang phản hồi quá lâu.',
  'ai.assistant.tool.webFetch.errorBlocked': 'Địa chỉ này không thuộc web công khai nên trợ lý không đọc.',
  'ai.assistant.tool.webFetch.errorUnsupported': 'Đây không phải trang web hay văn bản.',
  'ai.assistant.tool.webFetch.errorNetwork': 'Không kết nối được với trang.',
  'reportReader.fetch.queued': 'đang chờ',
  'reportReader.fetch.fetching': 'đang đọc',
  'reportReader.fetch.retrying': 'đang thử lại',
  'reportReader.fetch.browser': 'đang mở bằng trình duyệt',
  'reportReader.fetch.success': 'đã đọc',
  'reportReader.fetch.error': 'không đọc được',
  'reportReader.fetch.cancelled': 'đã dừng',
} satisfies Record<keyof typeof source, string>
