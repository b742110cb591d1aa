import type { AssetType } from '../../../../shared/story/index.ts'
import type { Language, StandardRelationType } from '../../../shell/index.ts'

interface RelationPreset {
  /** Stored as the author's own words, so it speaks the novel's language. */
  label: string
  relationType: StandardRelationType
}

const LANGUAGE_COLUMNS: readonly Language[] = ['zh-CN', 'en-US', 'ja-JP', 'ko-KR', 'vi-VN', 'th-TH']

const WORDS = {
  knows: ['认识', 'knows', '知り合い', '아는 사이', 'quen biết', 'รู้จัก'],
  family: ['亲属', 'related to', '親族', '가족', 'người thân', 'ญาติ'],
  ally: ['同盟', 'allied with', '同盟', '동맹', 'đồng minh', 'พันธมิตร'],
  enemy: ['敌对', 'enemy of', '敵対', '적대', 'kẻ thù', 'ศัตรู'],
  masterAndPupil: ['师徒', 'master and pupil', '師弟', '사제', 'thầy trò', 'อาจารย์กับศิษย์'],
  partner: ['伴侣', 'partner of', '伴侶', '반려', 'bạn đời', 'คู่ครอง'],
  ranks: [
    '上下级',
    'superior and subordinate',
    '上司と部下',
    '상하 관계',
    'cấp trên cấp dưới',
    'หัวหน้ากับลูกน้อง',
  ],
  livesIn: ['居住于', 'lives in', '住んでいる', '거주', 'sống ở', 'อาศัยอยู่ที่'],
  bornIn: ['出生于', 'born in', '出身', '출생', 'sinh ra ở', 'เกิดที่'],
  explored: ['探索过', 'has explored', '探索した', '탐험함', 'từng khám phá', 'เคยสำรวจ'],
  occupies: ['占领', 'occupies', '占領', '점령', 'chiếm đóng', 'ยึดครอง'],
  homeOf: ['居住着', 'home of', '住人', '거주자', 'nơi ở của', 'เป็นที่อยู่ของ'],
  birthplaceOf: ['诞生了', 'birthplace of', '出身者', '출신 인물', 'nơi sinh của', 'เป็นบ้านเกิดของ'],
  shelters: ['接纳', 'shelters', '受け入れる', '받아들임', 'cưu mang', 'ให้ที่พักพิงแก่'],
  owns: ['拥有', 'owns', '所有', '소유', 'sở hữu', 'ครอบครอง'],
  uses: ['使用', 'uses', '使う', '사용', 'sử dụng', 'ใช้'],
  seeks: ['寻找中', 'is looking for', '探している', '찾는 중', 'đang tìm', 'กำลังตามหา'],
  guards: ['守护', 'guards', '守っている', '수호', 'canh giữ', 'ปกป้อง'],
  belongsTo: ['属于', 'belongs to', '所属', '소속', 'thuộc về', 'สังกัด'],
  ownedBy: ['属于', 'belongs to', '持ち主', '주인', 'thuộc về', 'เป็นของ'],
  usedBy: ['被使用于', 'used by', '使い手', '사용자', 'được dùng bởi', 'ถูกใช้โดย'],
  awaits: ['等待着', 'waits for', '待っている', '기다림', 'đang chờ', 'กำลังรอ'],
  founded: ['创立', 'founded', '創設', '창설', 'sáng lập', 'ก่อตั้ง'],
  worksFor: ['受雇于', 'works for', '雇われている', '고용됨', 'làm thuê cho', 'ทำงานให้'],
  hasMember: ['拥有成员', 'has as a member', '構成員', '구성원', 'có thành viên', 'มีสมาชิก'],
  employs: ['雇佣', 'employs', '雇っている', '고용', 'thuê', 'ว่าจ้าง'],
  hunts: ['追捕', 'hunts', '追っている', '추적', 'truy bắt', 'ตามล่า'],
  subjectTo: ['附属于', 'subordinate to', '従属', '종속', 'phụ thuộc vào', 'ขึ้นตรงต่อ'],
  stationedIn: ['驻扎于', 'stationed in', '駐屯', '주둔', 'đóng quân ở', 'ประจำการที่'],
  controls: ['控制', 'controls', '支配', '지배', 'kiểm soát', 'ควบคุม'],
  controlledBy: ['由其控制', 'controlled by', '支配者', '지배 세력', 'do đối phương kiểm soát', 'ถูกควบคุมโดย'],
  houses: ['容纳', 'houses', '拠点を置かせている', '머무는 세력', 'là nơi đặt chân của', 'เป็นที่ตั้งของ'],
  locatedIn: ['位于', 'is in', '所在', '위치', 'nằm ở', 'อยู่ที่'],
  comesFrom: ['出自', 'comes from', '産地', '출처', 'xuất xứ từ', 'มาจาก'],
  holds: ['存放着', 'holds', '保管している', '보관', 'cất giữ', 'เก็บรักษา'],
  yields: ['产出', 'yields', '産出', '산출', 'sản sinh', 'ให้กำเนิด'],
  affects: ['影响', 'affects', '影響', '영향', 'ảnh hưởng đến', 'ส่งผลต่อ'],
  drivenBy: [
    '由其推动',
    'brought about by',
    '引き起こした者',
    '일으킨 인물',
    'do đối phương gây ra',
    'เกิดจาก',
  ],
  takesPart: ['参与', 'takes part in', '関与', '참여', 'tham gia', 'มีส่วนร่วมใน'],
  causes: ['导致', 'causes', '引き起こす', '초래', 'gây ra', 'ทำให้เกิด'],
  happensIn: ['发生于', 'happens in', '発生場所', '발생 장소', 'xảy ra ở', 'เกิดขึ้นที่'],
  sceneOf: ['发生过', 'scene of', '起きた出来事', '일어난 사건', 'nơi từng xảy ra', 'เคยเกิด'],
  binds: ['约束', 'binds', '縛っている', '구속', 'ràng buộc', 'ผูกมัด'],
  boundBy: ['受其约束', 'bound by', '縛られている', '구속됨', 'chịu ràng buộc của', 'อยู่ภายใต้'],
  follows: ['遵循', 'follows', '従っている', '따름', 'tuân theo', 'ปฏิบัติตาม'],
  appliesTo: ['适用于', 'applies to', '適用先', '적용 대상', 'áp dụng cho', 'ใช้กับ'],
  custom: [
    '自定义关系',
    'Custom relationship',
    'カスタムの関係',
    '사용자 지정 관계',
    'Quan hệ tùy chỉnh',
    'ความสัมพันธ์ที่กำหนดเอง',
  ],
} satisfies Record<string, readonly string[]>

type Offer = readonly [keyof typeof WORDS, StandardRelationType]

const CUSTOM_RELATION_PRESET: Offer = ['custom', 'custom']

/** From the first kind to the second. Two kinds that are not named together have only the custom relation. */
const DIRECTIONAL_RELATION_PRESETS: Partial<Record<`${AssetType}-${AssetType}`, readonly Offer[]>> = {
  'character-character': [
    ['knows', 'knows'],
    ['family', 'family_of'],
    ['ally', 'ally_of'],
    ['enemy', 'enemy_of'],
    ['masterAndPupil', 'custom'],
    ['partner', 'family_of'],
    ['ranks', 'custom'],
  ],
  'character-location': [
    ['livesIn', 'located_in'],
    ['bornIn', 'located_in'],
    ['explored', 'located_in'],
    ['occupies', 'custom'],
  ],
  'location-character': [
    ['homeOf', 'custom'],
    ['birthplaceOf', 'custom'],
    ['shelters', 'custom'],
  ],
  'character-item': [
    ['owns', 'owns'],
    ['uses', 'owns'],
    ['seeks', 'custom'],
    ['guards', 'custom'],
  ],
  'item-character': [
    ['ownedBy', 'belongs_to'],
    ['usedBy', 'custom'],
    ['awaits', 'custom'],
  ],
  'character-faction': [
    ['belongsTo', 'belongs_to'],
    ['founded', 'custom'],
    ['worksFor', 'belongs_to'],
    ['enemy', 'enemy_of'],
  ],
  'faction-character': [
    ['hasMember', 'custom'],
    ['employs', 'custom'],
    ['hunts', 'enemy_of'],
  ],
  'faction-faction': [
    ['ally', 'ally_of'],
    ['enemy', 'enemy_of'],
    ['subjectTo', 'belongs_to'],
  ],
  'faction-location': [
    ['stationedIn', 'located_in'],
    ['controls', 'custom'],
  ],
  'location-faction': [
    ['controlledBy', 'custom'],
    ['houses', 'custom'],
  ],
  'item-location': [
    ['locatedIn', 'located_in'],
    ['comesFrom', 'custom'],
  ],
  'location-item': [
    ['holds', 'custom'],
    ['yields', 'custom'],
  ],
  'event-character': [
    ['affects', 'custom'],
    ['drivenBy', 'caused_by'],
  ],
  'character-event': [
    ['takesPart', 'appears_in'],
    ['causes', 'custom'],
  ],
  'event-location': [
    ['happensIn', 'located_in'],
    ['affects', 'custom'],
  ],
  'location-event': [['sceneOf', 'custom']],
  'rule-character': [['binds', 'custom']],
  'character-rule': [['boundBy', 'belongs_to']],
  'rule-faction': [['binds', 'custom']],
  'faction-rule': [['follows', 'belongs_to']],
  'rule-location': [['appliesTo', 'custom']],
  'location-rule': [['follows', 'belongs_to']],
}

/** What a relation from one kind to another may be called, and last a name of the author's own. */
export function getAssetRelationPresets(
  sourceKind: AssetType,
  targetKind: AssetType,
  language: Language,
): RelationPreset[] {
  const offers = DIRECTIONAL_RELATION_PRESETS[`${sourceKind}-${targetKind}`] ?? []
  const column = LANGUAGE_COLUMNS.indexOf(language)
  return [...offers, CUSTOM_RELATION_PRESET].map(([word, relationType]) => ({
    label: WORDS[word][column]!,
    relationType,
  }))
}
