export default {
  /** The program cannot start. */
  startFailure: {
    title: '无法打开 Larkspindle',
    full: {
      message: '磁盘已满，这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请先腾出磁盘空间，再重新启动应用。',
    },
    'read-only': {
      message: '数据文件夹无法写入，这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请检查磁盘和文件夹是否允许写入，再重新启动应用。',
    },
    damaged: {
      message: '这台电脑上的数据已损坏，打不开。应用没有改动这些文件。',
      detail: '请先备份数据文件夹，再联系我们。',
    },
    closed: {
      message: '这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请重新启动应用。如果问题依旧，请先备份数据文件夹，再联系我们。',
    },
    package: {
      message: 'Windows 安装包有问题，应用打不开。你的作品没有改动。',
      detail: '请重新安装应用。',
    },
    other: {
      message: '启动时出了问题。你的作品没有改动。',
      detail: '请重新启动应用。如果问题依旧，请先备份数据文件夹，再联系我们。',
    },
    leave: '你也可以退出登录，先用其他账号写作。这个账号的数据会原样留在这台电脑上。',
    /** Asked when somebody quits while the assistant works. */
    quit: '退出',
    signOut: '退出登录',
  },
  /** What a start, or the running program, has found of the files. */
  dataLoss: {
    novels: {
      message: '这个账号的作品读不出来，所以书架是空的。',
      detail: '数据文件已损坏。文件没有删除，也许还能恢复：请先联系我们，再继续写作。',
    },
    'last-words': {
      message: '最近写的部分内容读不出来。',
      detail: '数据文件有一处已损坏。请检查最近写的章节。损坏的文件没有删除，也许还能恢复：请联系我们。',
    },
    damage: {
      message: '这台电脑上的数据有损坏。',
      detail: '现在还能继续写作，但请尽快导出你的作品，然后联系我们。',
    },
    deleted: {
      message: '程序运行时，存放作品的文件被删除了。',
      detail:
        '文件已经重新写好，内容都在。可能是这台电脑上的清理或同步软件删除的：请查明原因，并备份你的作品。',
    },
    /** Asked when a window closes and its last words could not be saved. */
    unsaved: {
      message: '程序运行时，存放作品的文件被删除了。',
      detail: '文件没能重新写好，作品现在只在运行中的程序里。退出之前，请先导出所有作品。',
    },
    kept: '原来的文件保存在：',
    understood: '知道了',
    show: '打开文件夹',
  },
  /** Asked when a window closes and its last words could not be saved. */
  unsaved: {
    title: '还有文字没有保存',
    message: '编辑器里的最后几处修改没能保存。',
    detail: '继续写作会再次尝试保存；现在关闭，这些修改可能丢失。',
    buttons: ['继续写作', '仍然关闭'],
  },
  /** Asked when somebody quits while the assistant works. */
  quit: {
    title: '仍有 Agent 正在运行',
    message: '有 {count} 个会话的 Agent 仍在运行或等待你的操作。',
    detail: '现在退出会中断这些运行；已生成的内容会保留，但未完成的工具调用与审批会被标记为已中断。',
    buttons: ['仍然退出', '等待 Agent 完成', '取消'],
  },
  accountSwitch: {
    title: '账号切换未完成',
    message: '当前工作区已锁定，本地资料已保留。请重新启动应用。',
    buttons: ['好'],
  },
  /** All work had been stopped to install an update. */
  updateFailure: {
    title: '更新没有安装',
    SHUTDOWN_FAILED: '应用没能及时停下所有工作，所以没有安装更新。',
    INSTALL_FAILED: '安装程序无法启动，所以没有安装更新。',
    detail: '应用会重新启动，你的作品和设置都还在。之后可以再次安装。',
    restart: '重新启动',
  },
  /** A reset had begun and cleared nothing. */
  resetFailure: {
    title: '重置未执行',
    detail: '本地数据没有被清除，云端登录也没有撤销。应用会重新启动，你的作品和设置都还在。',
    QUIESCE_TIMED_OUT: '后台任务未能在限定时间内全部停止，因此没有开始清除。',
    QUIESCE_FAILED: '停止后台任务时出错，因此没有开始清除。',
    RESET_JOURNAL_WRITE_FAILED: '无法写下重置记录，因此没有开始清除。',
    restart: '重新启动',
  },
  /** Said in place of a start that opens no data. */
  resetUnclear: {
    title: '无法安全启动',
    detail:
      '上一次「重置此设备上的应用」的状态无法判定，为避免误删，应用没有打开任何数据。你的资料没有被改动。请重新启动应用；若仍然出现这个提示，请联系支持。',
    /** Asked when somebody quits while the assistant works. */
    quit: '退出',
  },
  /** Asked before something is gone for good. The first button does it. */
  deletion: {
    purge_project: {
      message: '要永久删除《{title}》吗？',
      detail: '它的章节、大纲和故事设定会一并删除，之后无法恢复。已删除章节的副本在到期前仍会保留。',
      buttons: ['永久删除', '取消'],
    },
    empty_recycle_bin: {
      message: '要永久删除回收站中的所有作品吗？',
      detail: '它们的章节、大纲和故事设定会一并删除，之后无法恢复。已删除章节的副本在到期前仍会保留。',
      buttons: ['全部删除', '取消'],
    },
    reset_all_data: {
      message: '真的要清除这台电脑上的全部数据吗？',
      detail: '所有账号的作品和设置都会清除，从没同步过的无法恢复。应用随后会重新启动。',
      buttons: ['全部清除', '取消'],
    },
    /** Added where other computers follow. */
    everywhere: '云同步已打开，其他电脑上的也会一并删除。如果那边又写了新内容，作品会回到回收站。',
    /** Said instead where the cloud has a copy that this computer does not follow. */
    onlyHere: '云同步已关闭，所以只从这台电脑上删除。再打开云同步，云端还有的会回来。',
  },
  /** The page of the browser in which somebody has signed in. */
  signedIn: '请回到 Larkspindle。可以关闭这个页面了。',
  /** Above the question where to save a novel. */
  exportTitle: '导出作品',
  /** What stands in a novel beside the words of its author: here the language is that of the novel. */
  novel: {
    untitled: '未命名作品',
    titleLine: '《{title}》',
    byline: '作者：{author}',
    contents: '目录',
    /** Stands for a title that is missing. */
    chapter: '第 {number} 章',
    firstVolume: '第一卷',
    /** The text in front of the first heading of a manuscript. */
    preamble: '序',
    pointOfView: '叙事视角：',
    /** Ahead of a file that keeps the author’s notes, so that nobody publishes them within the prose. */
    aboutNotes:
      '【导出说明】本文件包含「作者的话」归档内容。发布时请使用平台专用的「作者有话说 / 作家的话」入口填写，不要粘贴进正文。',
    authorNote: '作者的话（归档，请勿粘贴进正文）',
  },
  /** What stands around the names and texts of story records. */
  settlement: {
    colon: '：',
    comma: '、',
    event: '事件',
    knew: '（当场知情）',
    noLonger: '不再成立',
    believes: '相信',
    suspects: '怀疑',
    rejects: '不信',
    unknown: '不再知道',
    learns: '得知',
    forgets: '忘了',
    resolve: '收束',
    reopen: '重启',
    promise: '承诺',
    due: '（第 {chapter} 章前）',
    pays: '兑现',
    appearing: '出场',
    nobody: '无',
    warnings: {
      dependents:
        '撤回的事件「{name}」在别的章节还有记录指向它：{chapters}。这些记录不会被连带删除，也不会阻断阅读；同步那些章节时它们会被标注出来，由那一章自己清理。',
      records: '第 {chapter} 章 {count} 条',
      reused: '命题「{requested}」与本书已有的「{known}」是同一句，已合并到既有那条；下次直接引用它。',
      reopened: '承诺「{promise}」重新回到未兑现：兑现它的那条效果已不再声明兑现。',
      dangling:
        '本章还有 {count} 条记录指向已不存在的事件；下次 prepare 会逐条标注，在那次同步里对账清理即可。',
      missing: '{count} 个出场资产 id 在本作品里查不到，未建立关联。',
    },
  },
  /** What authors read in the place of the name of a skill that comes with the program. */
  skills: {
    'create-novel': '创建新小说',
    'create-novel-from-template': '用模板写新作品',
    'create-skill': '创建技能',
    deconstruct: '拆书',
    'extract-template': '提取创作模板',
    'chapter-plan': '章节计划',
    'chapter-sync': '更新故事记录',
    'implement-chapter-plan': '写正文',
    'prose-craft': '正文写法',
    'revision-critic': '审读与修改',
    'story-architect': '故事结构',
    'style-voice-keeper': '沿用旧章的文风',
    'style-hardboiled-crisp': '冷硬利落',
    'style-plain-realism': '平实写实',
    'style-cinematic-montage': '电影蒙太奇',
    'style-classical-refined': '古典雅致',
    'style-lyrical-flowing': '抒情流动',
    'style-web-novel-fast': '网文快节奏',
  },
}
