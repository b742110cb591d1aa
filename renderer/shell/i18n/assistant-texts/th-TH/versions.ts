/*
 * Supplies the Thai texts for comparing versions of a chapter, letting other models write their
 * own, and explaining a refusal. Refusals cover a change that is gone or already decided, lost
 * writing context, an unsupported model, edited prose and a failed save.
 */
import type { versions as source } from '../zh-CN/versions.ts'

/**
 * candidate_expired concerns a version that no longer exists, anchor_not_found the change the
 * versions start from. baseline_drifted means the prose was edited since, so its text asks for a
 * rewrite from the latest prose.
 */
export const versions = {
  'ai.assistant.fork.entry': 'ดูฉบับอื่น',
  'ai.assistant.fork.title': 'ฉบับต่าง ๆ',
  'ai.assistant.fork.count': 'จำนวนฉบับทั้งหมด',
  'ai.assistant.fork.entryHint': 'นับรวมฉบับที่เขียนไว้แล้ว',
  'ai.assistant.fork.tryOtherModels': 'ให้โมเดลอื่นเขียนด้วย',
  'ai.assistant.fork.start': 'เริ่มเขียน',
  'ai.assistant.fork.noWrite': 'โมเดลไม่ได้เขียนเนื้อหา',
  'ai.assistant.fork.landed': 'คุณเลือกฉบับนี้แล้ว',
  'ai.assistant.fork.refused.anchor_not_found': 'การเปลี่ยนแปลงนี้ไม่มีอยู่แล้ว',
  'ai.assistant.fork.refused.anchor_not_a_prose_write': 'ดูฉบับอื่นได้เฉพาะตอนที่ผู้ช่วยเขียน',
  'ai.assistant.fork.refused.anchor_already_settled': 'การเปลี่ยนแปลงนี้ได้รับการตัดสินใจไปแล้ว',
  'ai.assistant.fork.refused.anchor_context_expired': 'ไม่มีบริบทขณะเขียนตอนดังกล่าวเหลืออยู่ จึงดูฉบับอื่นไม่ได้',
  'ai.assistant.fork.refused.anchor_protocol_unsupported': 'อินเทอร์เฟซของโมเดลนี้ยังไม่รองรับการดูฉบับอื่น',
  'ai.assistant.fork.refused.baseline_drifted': 'เนื้อหาถูกแก้ไขแล้ว โปรดให้ผู้ช่วยเขียนใหม่จากเนื้อหาล่าสุด',
  'ai.assistant.fork.refused.no_usable_model': 'โปรดเพิ่มผู้ให้บริการโมเดลและคีย์ API ก่อน',
  'ai.assistant.fork.refused.candidate_expired': 'ฉบับนี้ไม่มีอยู่แล้ว โปรดให้เขียนใหม่อีกครั้ง',
  'ai.assistant.fork.refused.write_failed': 'บันทึกไม่สำเร็จ โปรดลองอีกครั้งภายหลัง',
} satisfies Record<keyof typeof source, string>
