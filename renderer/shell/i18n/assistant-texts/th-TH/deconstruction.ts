/*
 * Gives the Thai texts for analysing a work: advice on preparing material and a focus, then labels
 * for drafting, finishing and viewing a study report and for editing the template built from it.
 * The type-only import takes the keys from zh-CN and leaves no run-time dependency on that table.
 */
import type { deconstruction as source } from '../zh-CN/deconstruction.ts'

/**
 * The materials and webNotice tips set expectations about coverage: a partial source yields a
 * report on that part, and the report says how much was read. Reword them with that meaning
 * intact.
 */
export const deconstruction = {
  'deconstruction.tips.title': 'ก่อนวิเคราะห์ผลงาน',
  'deconstruction.tips.materialsLabel': 'สิ่งที่ควรเตรียม',
  'deconstruction.tips.localRecommendation': 'ไฟล์ที่มีทั้งเล่มดีที่สุด',
  'deconstruction.tips.materials': 'ถ้ามีเพียงบางส่วน รายงานก็จะพูดถึงแค่ส่วนนั้น',
  'deconstruction.tips.focusLabel': 'สิ่งที่อยากรู้',
  'deconstruction.tips.focus': 'บอกสิ่งที่อยากเรียนรู้ เช่น วิธีเปิดเรื่องหรือวิธีสร้างตัวละคร',
  'deconstruction.tips.webNotice': 'หนังสือบนเว็บมักไม่ครบ รายงานจะบอกว่าอ่านได้แค่ไหน',
  'ai.assistant.deconstruction.saveDraft': 'ร่างรายงานการศึกษา',
  'ai.assistant.deconstruction.publish': 'ทำรายงานการศึกษาให้เสร็จ',
  'ai.assistant.deconstruction.review': 'ดูรายงานการศึกษา',
  'ai.assistant.deconstruction.templateBegin': 'เริ่มเทมเพลตการเขียน',
  'ai.assistant.deconstruction.templateEdit': 'แก้เทมเพลตการเขียน',
  'ai.assistant.deconstruction.templatePublish': 'บันทึกเทมเพลตการเขียน',
  'ai.assistant.deconstruction.mechanismSave': 'เขียนวิธีลงในเทมเพลต',
  'ai.assistant.deconstruction.componentSave': 'เพิ่มลงในเทมเพลต',
  'ai.assistant.deconstruction.componentRemove': 'นำออกจากเทมเพลต',
  'ai.assistant.deconstruction.componentRead': 'ดูเนื้อหาเทมเพลต',
} satisfies Record<keyof typeof source, string>
