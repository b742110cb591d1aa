/*
 * Holds the Vietnamese texts about cloud sync: its progress, the reasons it fails, the offer to
 * turn it on, fetching works back, and deletions still waiting in the cloud. A text is looked up
 * by its key, and interpolate in translate.ts then fills the names in braces. The Chinese object
 * is imported as a type, so it lends its keys to the check at the end without being loaded from
 * here at run time. Keys begin with either sync or dashboard.cloudSyncNudge, and their order has
 * no effect on a lookup.
 */
import type { sync as source } from '../zh-CN/sync.ts'

/**
 * The failure texts differ in what they ask of the author. Timeout, network, cancelled,
 * resource-limit and unknown say that the app retries by itself, permission asks for signing out
 * and in again, and newer-version asks for an update. The storage, metadata, document, history and
 * payload limits say the writing is still kept on this machine, an assurance to preserve when
 * rewording. Interpolate groups only {count} among the names used here: the number 1600 becomes
 * "1.600" there, while {chapters} and {rows} would print it as "1600".
 */
export const sync = {
  'sync.collapse': 'Thu gọn',
  'sync.feedback.preparing': 'Đang chuẩn bị lần đồng bộ đầu tiên. Bạn cứ viết tiếp.',
  'sync.feedback.recovered': 'Đang đồng bộ phần còn thiếu.',
  'sync.feedback.complete': 'Mọi thứ đã đồng bộ.',
  'sync.feedback.recoveredComplete': 'Giờ mọi thứ đã đồng bộ.',
  'sync.health.failure.storage-limit':
    'Dung lượng đám mây đã đầy. Phần mới viết chưa đồng bộ, vẫn được lưu trên máy này.',
  'sync.feedback.pictureWithoutRoom': 'Dung lượng đám mây đã hết. Hình tạm giữ trên máy này.',
  'sync.health.failure.metadata-limit':
    'Đám mây không còn chỗ cho mục mới. Các mục mới chưa đồng bộ, vẫn được lưu trên máy này.',
  'sync.health.failure.document-limit':
    'Đám mây không còn chỗ cho chương mới. Các chương mới chưa đồng bộ, vẫn được lưu trên máy này.',
  'sync.health.failure.history-limit':
    'Lịch sử trên đám mây đã đầy. Phần mới viết chưa đồng bộ, vẫn được lưu trên máy này.',
  'sync.health.failure.payload-limit':
    'Có một mục quá dài nên không đồng bộ được. Mục đó vẫn được lưu trên máy này.',
  'sync.health.failure.resource-limit': 'Đám mây đang bận. Ứng dụng sẽ tự thử lại.',
  'sync.health.failure.timeout': 'Đám mây không trả lời. Ứng dụng sẽ tự thử lại.',
  'sync.health.failure.fence':
    'Đám mây đang được sắp xếp lại nên tạm thời chưa đồng bộ được. Bài viết vẫn được lưu trên máy này.',
  'sync.health.failure.cancelled': 'Việc đồng bộ bị ngắt. Ứng dụng sẽ tự thử lại.',
  'sync.health.failure.network': 'Không kết nối được với đám mây. Ứng dụng sẽ tự thử lại.',
  'sync.health.failure.invalid': 'Có một mục đám mây không nhận. Mục đó vẫn được lưu trên máy này.',
  'sync.health.failure.conflict': 'Có một chỗ được sửa khác nhau trên hai máy.',
  'sync.health.failure.permission': 'Đám mây không nhận tài khoản này. Hãy đăng xuất rồi đăng nhập lại.',
  'sync.health.failure.newer-version':
    'Có một chương được viết trên máy khác bằng phiên bản mới hơn. Hãy cập nhật chương trình này để đồng bộ tiếp. Những gì bạn viết vẫn được lưu trên máy này.',
  'sync.health.failure.unknown':
    'Đồng bộ đám mây gặp trục trặc và sẽ tự thử lại. Bài viết vẫn được lưu trên máy này.',
  'dashboard.cloudSyncNudge.title': 'Viết tiếp trên máy khác',
  'dashboard.cloudSyncNudge.body':
    'Bật đồng bộ đám mây để lưu các tác phẩm trên giá sách vào tài khoản của bạn. Đăng nhập ở nơi khác là viết tiếp từ câu đang dở.',
  'dashboard.cloudSyncNudge.cloudTitle': 'Tác phẩm của bạn trên đám mây: {count}',
  'dashboard.cloudSyncNudge.cloudBody': 'Bật đồng bộ đám mây để lấy về đây và viết tiếp.',
  'dashboard.cloudSyncNudge.enable': 'Bật đồng bộ đám mây',
  'dashboard.cloudSyncNudge.enabling': 'Đang bật…',
  'dashboard.cloudSyncNudge.dismiss': 'Không nhắc lại nữa',
  'dashboard.cloudSyncNudge.failedBody': 'Chưa bật được đồng bộ đám mây. Tác phẩm vẫn ở trên máy này.',
  'dashboard.cloudSyncNudge.retry': 'Thử lại',
  'dashboard.cloudSyncNudge.enabledBody': 'Đồng bộ đám mây đã bật. Đăng nhập trên máy khác để viết tiếp.',
  'dashboard.cloudSyncNudge.mismatchTitle': 'Tác phẩm trên máy này thuộc về một tài khoản khác',
  'dashboard.cloudSyncNudge.mismatchBody': 'Muốn đồng bộ, hãy đăng nhập bằng tài khoản ban đầu.',
  'sync.health.failure.picture': 'Có ảnh chưa đồng bộ được. Ảnh vẫn được lưu trên máy này.',
  'sync.health.working': 'Đang đồng bộ…',
  'sync.health.rest': 'Phần còn lại đã đồng bộ.',
  'sync.health.storage': 'Dung lượng đám mây',
  'sync.restore': 'Lấy tác phẩm về từ đám mây',
  'sync.restore.about': 'Đưa về máy này và không gửi đi gì cả.',
  'sync.restore.action': 'Lấy về',
  'sync.restore.done':
    'Mọi tác phẩm trong tài khoản đã có trên máy này. Số chương đã kiểm tra: {chapters}, số mục mới hoặc đã đổi: {rows}.',
  'sync.restore.partly': 'Số chương chưa lấy được nội dung: {count}. Vui lòng thử lại.',
  'sync.restore.failed': 'Không thể lấy tác phẩm về từ đám mây. Vui lòng thử lại.',
  'sync.cleanup.title': 'Còn phải xóa trên đám mây',
  'sync.cleanup.queued': 'Đang chờ',
  'sync.cleanup.underway': 'Đang xóa',
  'sync.look': 'Xem',
} satisfies Record<keyof typeof source, string>
