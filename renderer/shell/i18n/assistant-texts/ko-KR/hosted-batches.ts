/*
 * Provides the Korean texts for cards and reports about automatic batch writing: how far a batch
 * got, which chapters have story records, and how their reviews stand. The retired text tells the
 * user that the feature is gone and that the assistant should be asked instead, so the remaining
 * texts mostly describe past batches.
 */
import type { hostedBatches as source } from '../zh-CN/hosted-batches.ts'

/**
 * With {total} 10 and {done} 4, completedSummary reads "10화 중 4화를 썼습니다." The skipped and none
 * review states share one wording, so a reader can't tell them apart on screen although their keys
 * differ.
 */
export const hostedBatches = {
  'hostedBatch.card.completedSummary': '{total}화 중 {done}화를 썼습니다.',
  'hostedBatch.card.cancelledSummary': '{total}화 중 {done}화를 쓰고 멈췄습니다.',
  'hostedBatch.card.stoppedAt': '다음 차례는 ‘{title}’였습니다.',
  'hostedBatch.card.retired': '자동 연속 집필은 이제 없습니다. 이어서 쓰려면 도우미에게 말하세요.',
  'hostedBatch.card.missing': '이 자동 연속 집필의 기록은 더 이상 없습니다.',
  'hostedBatch.launch.failedSummary': '시작되지 않았습니다.',
  'hostedBatch.report.factsSynced': '이야기 기록 있음: {synced}화',
  'hostedBatch.report.factsReview': '검토 중: {pending}화, 검토 실패: {failed}화',
  'hostedBatch.report.unsyncedWarning':
    '{count}화에 아직 이야기 기록이 없습니다. 회차를 열면 업데이트할 수 있습니다.',
  'hostedBatch.report.suspended': '쓰는 동안 컴퓨터가 절전 상태였습니다.',
  'hostedBatch.report.handoffTitle': '뒤 회차에 남긴 말',
  'hostedBatch.report.chapterLabel': '{order}.',
  'hostedBatch.report.chapterDeleted': '삭제된 회차',
  'hostedBatch.report.unwritten': '쓰지 않음',
  'hostedBatch.report.synced': '이야기 기록 있음',
  'hostedBatch.report.unsynced': '이야기 기록 없음',
  'hostedBatch.report.review.pending': '검토 중',
  'hostedBatch.report.review.completed': '검토함',
  'hostedBatch.report.review.failed': '검토 실패',
  'hostedBatch.report.review.skipped': '검토 안 함',
  'hostedBatch.report.review.none': '검토 안 함',
} satisfies Record<keyof typeof source, string>
