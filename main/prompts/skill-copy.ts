// How skills are told to the model: all by a line, the novel's ways of writing in full.

export const SKILL_COPY = {
  'zh-CN': {
    header: '## 技能\n做下面这些事之前，先用 read_skill 读对应的技能，再照着做：',
    command: '作者这次用 /{name} 开始：先读这个技能。',
    stylesHeader:
      '## 这部小说的文风\n写和改这部小说的正文，都照下面写。它和别处关于句长、分段、标点的说法不一样时，听它的；和写作规则不一样时，听写作规则。',
    style: '### {name}',
    leftOut: '这些文风太长，没有放在这里，动笔之前用 read_skill 读：{names}',
  },
  'en-US': {
    header: '## Skills\nBefore you do any of this, load its skill with read_skill, then follow it:',
    command: 'The author has begun with /{name}: load this skill first.',
    stylesHeader:
      '## How this novel is written\nWrite and revise its prose as follows. This outranks what is said elsewhere about sentence length, paragraphs and punctuation; the writing rules outrank this.',
    style: '### {name}',
    leftOut: 'Too long to stand here; load before you write, with read_skill: {names}',
  },
} as const
