import type { Language } from '../../../../shell/index.ts'

/** What authors keep track of most. The names are stored, so they speak the novel's language. */
export const COMMON_FACETS: Record<Language, readonly string[]> = {
  'zh-CN': ['位置', '伤势', '持有', '身份', '目标', '情绪', '外貌', '实力', '财产'],
  'en-US': ['Place', 'Injuries', 'Carries', 'Role', 'Goal', 'Mood', 'Looks', 'Powers', 'Money'],
  'ja-JP': ['居場所', 'けが', '持ち物', '立場', '目的', '気持ち', '外見', '実力', '財産'],
  'ko-KR': ['위치', '부상', '소지품', '신분', '목표', '감정', '외모', '실력', '재산'],
  'vi-VN': [
    'Vị trí',
    'Vết thương',
    'Mang theo',
    'Thân phận',
    'Mục tiêu',
    'Tâm trạng',
    'Ngoại hình',
    'Thực lực',
    'Tài sản',
  ],
  'th-TH': ['ที่อยู่', 'อาการบาดเจ็บ', 'สิ่งที่ถืออยู่', 'สถานะทางสังคม', 'เป้าหมาย', 'อารมณ์', 'รูปลักษณ์', 'พลัง', 'ทรัพย์สิน'],
}
