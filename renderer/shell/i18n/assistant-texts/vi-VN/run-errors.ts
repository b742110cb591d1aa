/*
 * Vietnamese explanations of why an answer ended early, one for each kind of failure. Most say
 * what happened and then what the author can do: wait, retry, change the model, or check the
 * settings.
 */
import type { runErrors as source } from '../zh-CN/run-errors.ts'

/**
 * Similar cases differ in the remedy, so their texts should not be merged. With contextTooLong the
 * conversation has outgrown the model, and a new conversation helps; with contextTooSmall the
 * model is too short for the assistant itself, and only another model does. outputLimit and
 * budgetExhausted tell the author to send “Tiếp tục”, since the work so far is kept. saveFailed
 * points to the disk of this computer, not to the provider. quote only puts quotation marks around
 * {said}.
 */
export const runErrors = {
  'ai.assistant.runError.outputLimit':
    'Câu trả lời đã đạt giới hạn độ dài của mô hình. Phần đã viết vẫn còn; gửi “Tiếp tục” để viết tiếp.',
  'ai.assistant.runError.contentFiltered': 'Nhà cung cấp mô hình đã giữ lại phần sau. Phần đã viết vẫn còn.',
  'ai.assistant.runError.emptyAnswer': 'Mô hình không trả lời. Vui lòng thử lại sau.',
  'ai.assistant.runError.unusableAnswer':
    'Không dùng được câu trả lời của mô hình. Vui lòng thử lại hoặc chọn mô hình khác.',
  'ai.assistant.runError.answerBrokeOff':
    'Câu trả lời bị ngắt nhiều lần. Phần đã viết vẫn còn. Vui lòng thử lại sau.',
  'ai.assistant.runError.quotaExhausted':
    'Đã dùng hết hạn mức ở nhà cung cấp mô hình. Vui lòng nạp thêm hoặc chọn mô hình khác trong Cài đặt.',
  'ai.assistant.runError.contextTooLong':
    'Cuộc trò chuyện này quá dài với mô hình đã chọn. Vui lòng tạo cuộc trò chuyện mới hoặc chọn mô hình có ngữ cảnh dài hơn.',
  'ai.assistant.runError.contextTooSmall':
    'Ngữ cảnh của mô hình đã chọn quá ngắn đối với trợ lý. Vui lòng chọn mô hình có ngữ cảnh dài hơn.',
  'ai.assistant.runError.modelUnavailable':
    'Không dùng được mô hình đã chọn. Vui lòng kiểm tra tên mô hình và địa chỉ trong Cài đặt.',
  'ai.assistant.runError.schedulerExhausted': 'Dịch vụ hiện không còn chỗ. Vui lòng thử lại sau.',
  'ai.assistant.runError.serverBusy': 'Dịch vụ đang bận. Vui lòng thử lại sau.',
  'ai.assistant.runError.providerUnavailable': 'Nhà cung cấp mô hình đang gặp sự cố. Vui lòng thử lại sau.',
  'ai.assistant.runError.unreachable':
    'Không thể kết nối nhà cung cấp mô hình. Vui lòng kiểm tra mạng và địa chỉ trong Cài đặt.',
  'ai.assistant.runError.accessDenied':
    'Nhà cung cấp mô hình đã từ chối yêu cầu này. Vui lòng kiểm tra tài khoản có dùng được mô hình này không.',
  'ai.assistant.runError.authenticationRequired':
    'Nhà cung cấp mô hình không chấp nhận khóa API của bạn. Vui lòng kiểm tra trong Cài đặt.',
  'ai.assistant.runError.invalidRequest': 'Nhà cung cấp mô hình không xử lý được yêu cầu này.',
  'ai.assistant.runError.budgetExhausted':
    'Lượt này đã làm hết khối lượng cho phép. Thay đổi đã lưu vẫn còn; gửi “Tiếp tục” để làm tiếp.',
  'ai.assistant.runError.saveFailed':
    'Không thể lưu câu trả lời trên máy này. Vui lòng kiểm tra dung lượng đĩa rồi thử lại.',
  'ai.assistant.runError.questionUnanswered': 'Trợ lý AI không kịp trả lời câu hỏi của nó.',
  'ai.assistant.runError.requestFailed': 'Yêu cầu không thành công. Vui lòng thử lại sau.',
  'ai.assistant.runError.quote': '“{said}”',
} satisfies Record<keyof typeof source, string>
