/*
 * Supplies the Vietnamese texts shared across screens: the crash page, basic buttons, general
 * errors and paging. The index spreads it first, so the same key in a later section takes
 * precedence.
 */
import type { common as source } from '../zh-CN/common.ts'

/**
 * Messages end with a full stop, while buttons and labels do not. Most errors also name a next
 * step, such as checking the network, so keep that part when rewording. common.pageNumber turns
 * page 3 into "Trang 3".
 */
export const common = {
  'app.crash.title': 'Trang này gặp sự cố',
  'app.crash.body': 'Những gì đã lưu vẫn an toàn. Tải lại trang để viết tiếp.',
  'app.crash.reload': 'Tải lại',
  'common.loading': 'Đang tải',
  'common.close': 'Đóng',
  'common.cancel': 'Hủy',
  'common.retry': 'Thử lại',
  'common.error.auth': 'Vui lòng đăng nhập lại.',
  'common.error.network': 'Không kết nối được máy chủ. Hãy kiểm tra mạng rồi thử lại.',
  'common.error.rateLimited': 'Quá nhiều yêu cầu. Vui lòng đợi một lát.',
  'common.error.notFound': 'Không tìm thấy mục này. Có thể nó đã bị xóa.',
  'common.error.conflict': 'Nội dung đã thay đổi. Hãy làm mới rồi thử lại.',
  'common.error.validation': 'Nội dung nhập chưa hợp lệ. Vui lòng kiểm tra lại.',
  'common.error.provider': 'Dịch vụ mô hình không phản hồi. Hãy kiểm tra cài đặt mô hình.',
  'common.error.server': 'Đã xảy ra sự cố. Vui lòng thử lại sau.',
  'common.pagination': 'Các trang',
  'common.pageNumber': 'Trang {page}',
  'assets.batch.previousPage': 'Trang trước',
  'assets.batch.nextPage': 'Trang sau',
} satisfies Record<keyof typeof source, string>
