/*
 * Vietnamese texts for the cards and reports of automatic batch writing. The retired text tells
 * the author that the feature is gone and sends them to the assistant, while the others describe a
 * run and its chapters.
 */
import type { hostedBatches as source } from '../zh-CN/hosted-batches.ts'

/**
 * The summaries take {done} and {total}, so 3 and 10 give "Đã viết 3 trên 10 chương." factsReview
 * needs both {pending} and {failed}. chapterLabel is only a number and a full stop, as in "4." The
 * skipped and none reviews read the same, yet both keys must stay because the type demands each
 * key of the Chinese table.
 */
export const hostedBatches = {
  'hostedBatch.card.completedSummary': 'Đã viết {done} trên {total} chương.',
  'hostedBatch.card.cancelledSummary': 'Đã dừng khi viết xong {done} trên {total} chương.',
  'hostedBatch.card.stoppedAt': 'Chương tiếp theo là “{title}”.',
  'hostedBatch.card.retired':
    'Tính năng viết tự động theo lô không còn nữa. Để viết tiếp, bạn nói với trợ lý.',
  'hostedBatch.card.missing': 'Ghi chép về lần viết tự động này không còn nữa.',
  'hostedBatch.launch.failedSummary': 'Chưa bắt đầu.',
  'hostedBatch.report.factsSynced': 'có ghi chép truyện: {synced}',
  'hostedBatch.report.factsReview': 'đang kiểm tra: {pending}, kiểm tra không thành: {failed}',
  'hostedBatch.report.unsyncedWarning': '{count} chương chưa có ghi chép truyện. Mở chương để cập nhật.',
  'hostedBatch.report.suspended': 'Máy tính đã ngủ trong lúc viết.',
  'hostedBatch.report.handoffTitle': 'Lời dặn cho các chương sau',
  'hostedBatch.report.chapterLabel': '{order}.',
  'hostedBatch.report.chapterDeleted': 'Chương đã xóa',
  'hostedBatch.report.unwritten': 'chưa viết',
  'hostedBatch.report.synced': 'có ghi chép truyện',
  'hostedBatch.report.unsynced': 'chưa có ghi chép truyện',
  'hostedBatch.report.review.pending': 'đang kiểm tra',
  'hostedBatch.report.review.completed': 'đã kiểm tra',
  'hostedBatch.report.review.failed': 'kiểm tra không thành',
  'hostedBatch.report.review.skipped': 'không kiểm tra',
  'hostedBatch.report.review.none': 'không kiểm tra',
} satisfies Record<keyof typeof source, string>
