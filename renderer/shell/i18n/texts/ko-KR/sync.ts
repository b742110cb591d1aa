/*
 * Korean texts for cloud sync, from the first upload to failures, the prompt to turn sync on,
 * fetching works back and pending deletions in the cloud. Some keys begin with dashboard rather
 * than sync, because the prompt's texts are kept in this section too. As sync.restore is a label
 * and also a prefix of longer keys, a lookup has to treat each key as one whole string.
 */
import type { sync as source } from '../zh-CN/sync.ts'

/**
 * Each failure key ends in a code, some with hyphens such as newer-version, and must keep that
 * spelling to satisfy the source type. The limit codes cover different things: metadata-limit
 * speaks of items, document-limit of chapters, history-limit of stored history, and payload-limit
 * of one item that is too long. Counts mostly follow a colon, as in 확인한 회차: {chapters}, which
 * reads well for any number, zero included. The fetch text says that nothing is sent, so it holds
 * just as long as that action only downloads.
 */
export const sync = {
  'sync.collapse': '접기',
  'sync.feedback.preparing': '첫 동기화를 준비하고 있습니다. 계속 쓰셔도 됩니다.',
  'sync.feedback.recovered': '밀린 내용을 동기화하고 있습니다.',
  'sync.feedback.complete': '모두 동기화되었습니다.',
  'sync.feedback.recoveredComplete': '이제 모두 동기화되었습니다.',
  'sync.health.failure.storage-limit':
    '클라우드 용량이 가득 찼습니다. 새로 쓴 글은 아직 동기화되지 않았고 이 컴퓨터에 저장되어 있습니다.',
  'sync.feedback.pictureWithoutRoom': '클라우드 용량이 가득 차 그림이 아직 동기화되지 않았습니다.',
  'sync.health.failure.metadata-limit':
    '클라우드에 항목을 더 저장할 수 없습니다. 새 항목은 아직 동기화되지 않았고 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.document-limit':
    '클라우드에 회차를 더 저장할 수 없습니다. 새 회차는 아직 동기화되지 않았고 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.history-limit':
    '클라우드의 기록이 가득 찼습니다. 새로 쓴 글은 아직 동기화되지 않았고 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.payload-limit':
    '너무 길어서 동기화할 수 없는 항목이 하나 있습니다. 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.resource-limit': '클라우드가 붐빕니다. 자동으로 다시 시도합니다.',
  'sync.health.failure.timeout': '클라우드가 응답하지 않습니다. 자동으로 다시 시도합니다.',
  'sync.health.failure.fence':
    '클라우드를 정리하는 중이라 지금은 동기화할 수 없습니다. 글은 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.cancelled': '동기화가 중단되었습니다. 자동으로 다시 시도합니다.',
  'sync.health.failure.network': '클라우드에 연결할 수 없습니다. 자동으로 다시 시도합니다.',
  'sync.health.failure.invalid': '클라우드가 받지 않는 항목이 하나 있습니다. 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.conflict': '두 컴퓨터에서 다르게 고친 곳이 있습니다.',
  'sync.health.failure.permission': '클라우드가 이 계정을 받지 않습니다. 로그아웃한 뒤 다시 로그인하세요.',
  'sync.health.failure.newer-version':
    '다른 컴퓨터에서 새 버전으로 쓴 회차가 있습니다. 이 프로그램을 업데이트하면 다시 동기화됩니다. 쓴 글은 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.failure.unknown':
    '클라우드 동기화에 문제가 생겼습니다. 자동으로 다시 시도합니다. 글은 이 컴퓨터에 저장되어 있습니다.',
  'dashboard.cloudSyncNudge.title': '다른 컴퓨터에서 이어 쓰기',
  'dashboard.cloudSyncNudge.body':
    '클라우드 동기화를 켜면 책장의 작품이 내 계정에 저장됩니다. 다른 곳에서 로그인하면 멈춘 문장부터 이어 쓸 수 있습니다.',
  'dashboard.cloudSyncNudge.cloudTitle': '클라우드에 있는 내 작품: {count}편',
  'dashboard.cloudSyncNudge.cloudBody': '클라우드 동기화를 켜면 여기서 이어 쓸 수 있습니다.',
  'dashboard.cloudSyncNudge.enable': '클라우드 동기화 켜기',
  'dashboard.cloudSyncNudge.enabling': '켜는 중…',
  'dashboard.cloudSyncNudge.dismiss': '다시 알리지 않기',
  'dashboard.cloudSyncNudge.failedBody': '클라우드 동기화를 켜지 못했습니다. 작품은 이 컴퓨터에 있습니다.',
  'dashboard.cloudSyncNudge.retry': '다시 시도',
  'dashboard.cloudSyncNudge.enabledBody':
    '클라우드 동기화가 켜졌습니다. 다른 컴퓨터에서 로그인하면 이어 쓸 수 있습니다.',
  'dashboard.cloudSyncNudge.mismatchTitle': '이 컴퓨터의 작품은 다른 계정의 것입니다',
  'dashboard.cloudSyncNudge.mismatchBody': '동기화하려면 원래 계정으로 로그인하세요.',
  'sync.health.failure.picture': '동기화하지 못한 이미지가 있습니다. 이 컴퓨터에 저장되어 있습니다.',
  'sync.health.working': '동기화하는 중…',
  'sync.health.rest': '나머지는 모두 동기화되었습니다.',
  'sync.health.storage': '클라우드 용량',
  'sync.restore': '클라우드에서 작품 가져오기',
  'sync.restore.about': '이 컴퓨터로 가져오며 아무것도 보내지 않습니다.',
  'sync.restore.action': '가져오기',
  'sync.restore.done':
    '계정에 있는 작품이 모두 이 컴퓨터에 있습니다. 확인한 회차: {chapters}, 새로 오거나 바뀐 항목: {rows}.',
  'sync.restore.partly': '본문을 가져오지 못한 회차: {count}. 다시 시도하세요.',
  'sync.restore.failed': '클라우드에서 작품을 가져올 수 없습니다. 다시 시도하세요.',
  'sync.cleanup.title': '클라우드에서 삭제할 항목',
  'sync.cleanup.queued': '대기 중',
  'sync.cleanup.underway': '삭제 중',
  'sync.look': '보기',
} satisfies Record<keyof typeof source, string>
