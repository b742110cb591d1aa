/*
 * Supplies the Simplified Chinese text of the in-app guide as one constant, with no functions and
 * no work at load time beyond building the literal. The data nests as an ordered array of titled
 * groups, each with an ordered array of sections holding an id, title, intro and steps, and in
 * many cases a closing tip. Interface labels are mostly not typed out in the prose; they appear as
 * dotted keys in braces, such as {nav.home}, and this module leaves them unresolved, so a reader
 * of the data receives the braces as they are. The type-only import checks the shape during
 * compilation and is erased at runtime.
 */
import type { Articles } from './article.ts'

/**
 * Keep each braced key exact when rewording: '在侧栏打开{nav.home}，点{dashboard.createNovel.title}。'
 * carries two keys, and translating inside the braces would change the key itself. Section ids
 * stay in ASCII and are unique across all groups, not just within one. Array order is reading
 * order, so steps depend on their position. Fields such as tips, stepsTitle, comparison and byok
 * appear only in sections that need them. Limits quoted in the prose, such as 30 days in the trash
 * or a 2000-character daily goal, are plain text, so changing the behaviour elsewhere will not
 * update them. Windows paths need doubled backslashes to yield single ones.
 */
export const zhCN: Articles = [
  {
    title: '小说',
    sections: [
      {
        id: 'new-novel',
        title: '创建新小说',
        intro: '有一个灵感或书名就能开始，其他内容以后都能改。',
        steps: [
          '在侧栏打开{nav.home}，点{dashboard.createNovel.title}。',
          '{common.creation.ai}：写下灵感，点{common.creation.continueWithAi}，再把消息发出去。助手会和你一起定下人物、情节线和章节。',
          '{common.creation.manual}：填写{dashboard.createNovel.titleLabel}和{dashboard.createNovel.genreLabel}，选择{dashboard.createNovel.languageLabel}，点{dashboard.createNovel.submit}，随后进入写作页面。',
        ],
        tips: '正文的语言按小说选择，和界面语言无关。',
      },
      {
        id: 'import',
        title: '导入已有的书稿',
        intro: '在别处写好的书稿可以导入成带章节的小说，支持文本、Markdown 和 Word 文件。',
        steps: [
          '在侧栏打开{nav.home}，点{import.dialog.title}。',
          '选择文件。识别出的章节会列出来：可以改标题，一章被切成两章时点{import.dialog.mergePrevious}。',
          '点{import.dialog.commit}。原来的文件不会变。',
        ],
        tips: '章节标题不是「第十二章」这种写法时，在{import.dialog.patternLabel}里说明它的样子。',
      },
      {
        id: 'export',
        title: '导出小说',
        intro: '可以导出整部小说或其中几章，格式有纯文本、Markdown、Word 文档和电子书。',
        steps: [
          '打开小说，在右上角打开{novel.hero.moreActions}，选{novel.export.sectionTitle}。',
          '选择{novel.export.purpose}，或者自己选{novel.export.format}，再选要导出哪些章节。',
          '点{novel.export.submit}，选择保存的位置。导出后会告诉你文件在哪里。',
        ],
        tips: '导出纯文本时，还可以按投稿平台的要求排版。只发一章时，在正文上方打开{editor.header.chapterMenu}，选{editor.platformCopy.openButton}。',
      },
      {
        id: 'work-home',
        title: '看一部小说写到了哪里',
        intro: '从书架打开小说，会回到你上次所在的页面。第一页写着这本书的进展。',
        steps: [
          '打开小说上方的{novel.destination.workHome}：总纲、字数、今天和最近几天写了多少，都在这里。',
          '在{novel.recentWriting.title}里选一章，接着写。',
          '用模板创建的小说还有{novel.tasks.title}，做完一项就勾掉。',
        ],
        tips: '要改书名、封面或总纲，打开右上角的{novel.hero.moreActions}，选择{novel.hero.editInfo}。',
      },
      {
        id: 'cover',
        title: '给小说换上自己的封面',
        intro: '每部小说都有封面，按书名和题材画成。也可以换成你自己的图片。',
        steps: [
          '打开作品，点右上角的{novel.hero.moreActions}，选择{novel.hero.editInfo}。',
          '在书名旁边选择图片，支持 PNG、JPG 和 WebP，然后点{common.save}。',
        ],
        tips: '书名、题材和{novel.metadata.overview}也在这里改。',
      },
      {
        id: 'trash',
        title: '删除与恢复',
        intro: '删除的内容先进回收站：小说一直保留到你彻底删除，章节和分卷保留 30 天。',
        steps: [
          '删除小说：在{dashboard.projectShelf.title}里把指针移到小说上，打开{dashboard.projectShelf.moreActions}，选{dashboard.projectShelf.deleteNovel}。',
          '删除章节：在章节列表里把指针移到章节上，打开菜单，选{editor.tree.deleteChapter}。',
          '恢复：在侧栏打开{nav.trash}，点{trash.restore}。',
        ],
        tips: '打开云同步以后，名称或大纲可能在两台电脑上改得不同。也在那里选留下哪一份。',
      },
    ],
  },
  {
    title: '写作',
    sections: [
      {
        id: 'chapters',
        title: '章节与分卷',
        intro: '章节列在正文旁边，按分卷排列。同一卷里的章节顺序不能调整。',
        steps: [
          '点列表上方的{editor.tree.newChapter}或{editor.tree.newVolume}。',
          '要改标题、分卷或大纲：把指针移到章节上，打开菜单，选{editor.tree.editChapter}。',
          '写作时，点正文上方的{editor.header.chapterNotes}可以看到这一章的大纲。',
        ],
        tips: '不用手动保存，正文下方会显示上次保存的时间。',
      },
      {
        id: 'outline',
        title: '在大纲里计划分卷和章节',
        intro: '大纲写着每一卷、每一章要讲什么，助手动笔前会先读。',
        steps: [
          '打开作品上方的{novel.destination.outline}，选择一卷。',
          '点一段文字，就在原处修改；离开时自动保存。',
          '在每一章旁边选择叙事视角。',
        ],
        tips: '你写的时候别处也改了同一段，两段都会留着，由你选。',
      },
      {
        id: 'writing-room',
        title: '写作界面的样子',
        intro: '可以只留下正文，也可以调整正文的字体和字号。',
        steps: [
          '打开正文上方的{editor.header.chapterMenu}。',
          '{editor.viewOptions.immersive}只留下正在写的一章，{editor.viewOptions.focusParagraph}会淡化其他段落。',
          '在{editor.readingPrefs.title}里选择{editor.readingPrefs.font}和{editor.readingPrefs.fontSize}。',
        ],
      },
      {
        id: 'prose-marks',
        title: '文字下面为什么有线',
        intro:
          '套话和慎用词下面是点线，禁用词和敏感词下面是红线，资产的名字下面是细线，颜色按种类区分。这些线不会进入正文。',
        steps: [
          '把指针停在有线的文字上，就能看到原因，也可以让它不再提示：只在这部作品，或在所有作品。',
          '点一个名字，可以看到是谁、是什么。不想要这些线，就打开正文上方的{editor.header.chapterMenu}，关掉{editor.viewOptions.assetHighlight}。',
          '打开{settings.title}，选{novel.destination.writing}：这里有{textLint.category.avoid}、{textLint.category.banned}、提示力度，也可以恢复关掉的提示。',
          '一部作品检查哪些{textLint.platformWords}，在那部作品的{novel.destination.settings}里，{novel.settings.nav.checks}这一栏。',
        ],
        tips: '套话和平台敏感词只针对中文正文，自己的词表对所有语言都有效。也可以请 AI 助手按同样的标准检查一章。',
      },
      {
        id: 'consistency-review',
        title: '前后矛盾，和一章读起来怎样',
        intro:
          '更新一章的故事记录以后，它会自动和前文核对。对不上的地方在正文里有一道琥珀色的线，章节栏里有数字。',
        steps: [
          '点一下有线的文字，看它和什么对不上，也能翻到前面那一章。{editor.rewrite.send}会重新写这一句，用不用由你定。选{editor.findings.intentional}，以后的审查不再提它；选{editor.findings.dismiss}，只去掉这一处。',
          '打开正文上方的{editor.report.title}，看这一章的所有问题。那里还有对话和句子从头到尾的起伏、这一章怎样结尾，以及行文提示。',
          '在那里按{editor.report.beats.generate}，让模型标出哪里埋下、哪里转折。',
          '改过一章以后，按正文上方的{editor.storyRecord.never}，就会重新审查。',
        ],
        tips: '审查会用到你的模型。不需要的话，打开{settings.title}的{novel.destination.writing}，关掉{settings.consistencyReview.title}。',
      },
      {
        id: 'rewriting',
        title: '看看一段文字的其他写法',
        intro: '在章节里选中一段文字，就能让模型重新写。选定一版之前，正文不会变。',
        steps: [
          '选中要改的文字，在下面写怎么改，或从“{editor.rewrite.polish}”“{editor.rewrite.shorten}”“{editor.rewrite.expand}”“{editor.rewrite.rephrase}”开始，再按回车。',
          '“{editor.rewrite.moreOptions}”里可以选同时写几版。有几个模型时，可以让它们各写一版；选定之前，不显示哪一版是谁写的。以后的新版本由你这样选中的模型来写；不想这样，就在助手输入框下面的模型列表里点“{ai.assistant.model.forgetPick}”。',
          '逐版看过，点“{editor.rewrite.accept}”（Ctrl+回车，Mac 上是 ⌘回车）。“{editor.rewrite.stop}”会留下已经写出的部分，“{editor.rewrite.discard}”则保持原文。',
        ],
        tips: '按一次 Ctrl+Z（⌘Z）就能换回原文。模型知道这部作品的写作规则和文风，也知道这段文字提到了谁。',
      },
      {
        id: 'find-and-replace',
        title: '在章节里查找和替换',
        intro: '按 Ctrl+F（Mac 上是 ⌘F），可以在打开的章节里查找文字，换成别的。',
        steps: [
          '打开章节，按 Ctrl+F，输入要找的文字。回车到下一处，Shift+回车到上一处。',
          '在{editor.find.replacement}里填新的文字。{editor.find.replace}只改一处，{editor.find.replaceAll}改掉本章所有的地方。',
        ],
        tips: '全部替换之后，撤销一次就能全部恢复。',
      },
      {
        id: 'revisions',
        title: '章节的历史版本',
        intro: '章节的历史版本会保留下来，可以和现在的正文对比，也可以恢复。',
        steps: [
          '打开章节，点正文上方的{editor.sidePanel.history}。',
          '点某个版本旁的{editor.sidePanel.viewDiff}，查看之后改了什么。',
          '点{editor.revision.restoreButton}恢复到这个版本。现在的正文会留在历史版本里。',
        ],
      },
      {
        id: 'chapter-notes',
        title: '写给读者的话，和留给自己的提示',
        intro: '每一章可以附一段写给读者的话，每部作品可以记一句接下来写什么。两者都不会进入正文。',
        steps: [
          '打开正文上方的{editor.header.chapterNotes}，在{editor.authorNote.label}里写。它会自动保存，导出时也可以带上。',
          '在章节列表下方的{product.resume.title}里写下接下来写什么，点{product.resume.save}。下次打开作品就能看到。',
        ],
      },
      {
        id: 'reading-aloud',
        title: '朗读一章，或用嘴写',
        intro: '一章可以用作品的语言读给你听；电脑能听写时，也可以说出来代替打字。',
        steps: [
          '把光标放在要开始的地方，或选中一段，点正文上方的{editor.readAloud.start}。',
          '朗读时，暂停旁边可以选语速和声音。你可以同时继续写。',
          '要听写，先点文字该去的地方，再点{voice.start}。安静八秒后会自动结束。',
        ],
        tips: '没有{voice.start}按钮，说明这台电脑上没有能听写的程序。在 Linux 上，朗读需要 speech-dispatcher 这样的语音服务。',
      },
      {
        id: 'daily-goal',
        title: '每日字数目标',
        intro: '没有修改过的话，每天的目标是 2000 字。在任何一部小说、任何一章里写的字都算在内。',
        steps: [
          '在侧栏打开{nav.home}。',
          '{dashboard.goal.label}显示今天写了多少字，大约几点能写完。',
          '点目标的数字就能修改。{settings.title}里的{settings.dailyGoal}也可以改。',
        ],
        tips: '删掉的字会从当天的字数里扣除。目标下方可以看到这个月每天写了多少。',
      },
      {
        id: 'writing-pet',
        title: '养一只陪你写作的宠物',
        intro: '一章或一天写够了，它会告诉你；写了 50 分钟，它提醒你歇一歇；AI 助手回答好了，它也会说。',
        steps: [
          '打开{settings.title}，在{pets.title}里打开{pets.enabled}，选一只，起个名字。',
          '把它拖到你喜欢的地方，也可以用 Shift 加方向键移动。{pets.resetPosition}让它回去。',
          '指针停在它身上，可以看到这一章和今天写了多少。',
        ],
        tips: '屏幕上只留正文时，它不会主动说话。想改的话，关掉{pets.hideInFocus}。',
      },
    ],
  },
  {
    title: '世界设定',
    sections: [
      {
        id: 'assets',
        title: '记录角色、地点和物品',
        intro: '这里记录故事里的角色、地点、物品、势力、规则和事件。AI 助手写作前会先读。',
        steps: [
          '在作品上方打开{novel.destination.referenceLibrary}。侧栏的{assets.globalLibrary.title}里有所有作品的内容。',
          '点{assets.toolbar.create}，填写名称。{assets.detail.coreSetting}是助手一定会读的部分。正文里的其他叫法写在{assets.workbench.aliasesLabel}里。',
          '用{assets.aiCreate.fromDescription}，模型会一次起草几份，由你决定创建哪些。',
          '写系列作品时，用{assets.fromLibrary.open}把其他作品里的角色带进来。每部作品各自记录他们的事。',
          '点一个条目，可以看到现状、角色知道的事，以及提到它的章节。',
          '故事里有了变化，就编辑这个条目，写下现在怎样，再选{assets.workbench.stateVerbRecord}。',
        ],
        tips: '图片、标签和章节的叙事视角都可以不填。删除资产无法恢复，不进回收站。',
      },
      {
        id: 'relationships',
        title: '记录人物关系，以及从哪一章开始',
        intro: '一段关系可以从故事开头就成立，也可以从某一章起成立。',
        steps: [
          '在作品里打开{novel.destination.referenceLibrary}，点一个角色，再点{assets.form.createRelation}。',
          '选择另一方，填写关系名称，在{assets.form.relationAnchorLabel}里选章节。',
          '要修改，点这段关系，再点{assets.form.editRelation}。选{assets.workbench.stateVerbRecord}会保留之前的关系。',
          '{assets.form.terminateRelation}表示从某一章起不再成立，{assets.form.retractRelation}则当作从未有过。',
        ],
        tips: '{assets.graph.open}会把其他资产之间的关系也画出来，最远五层。再点一次连线，会换到两者之间的下一条关系。',
      },
      {
        id: 'plotlines',
        title: '查看情节线和伏笔',
        intro: '情节线是贯穿故事的线索。你能看到哪些章节推进过它，又停了多久。',
        steps: [
          '打开作品上方的{novel.destination.outline}，选择{novel.outline.plotlines}。点一条，看最近几章写了什么。',
          '在{novel.outline.foreshadowing}里，是读者还在等的事，最急的在前面。',
          '助手更新故事记录时会发现新的情节线。选择{assets.plotlines.proposals.attach}、{assets.plotlines.proposals.acceptAsNew}或{assets.plotlines.proposals.discard}。',
        ],
        tips: '情节线旁边的铅笔能打开它的说明，也能放弃这条线，或者告诉助手怎么处理。',
      },
      {
        id: 'timeline',
        title: '给故事里的事件排先后',
        intro: '时间线按事件发生的先后排列，与哪一章讲到它无关。',
        steps: [
          '在作品里打开{novel.destination.referenceLibrary}，选{assets.types.event}，并使用{assets.toolbar.listView}。',
          '把事件拖到它该在的位置。事件不会离开自己的纪元。',
          '点{assets.timeline.era.title}可以添加、命名和排列纪元。编辑事件可以选择它的纪元。',
          '{assets.timeline.order.title}用来记下哪些事件的先后不能变。',
        ],
      },
    ],
  },
  {
    title: 'AI 助手',
    sections: [
      {
        id: 'conversations',
        title: '和 AI 助手对话',
        intro: 'AI 助手在作品旁边回答，它工作时你可以继续写。',
        steps: [
          '在作品里点页面上方的{nav.aiAssistant}。在任何地方按 Ctrl+I（Mac 上是 ⌘I）也可以。',
          '写下问题，按 Enter 发送，Shift+Enter 换行。',
          '在面板顶部选择谈哪部作品。',
          '{ai.assistant.newConversation}重新开始；{ai.assistant.expand}让对话占满整页。',
        ],
        tips: '写了还没发出的话会留在它的会话里，重启后也在。',
      },
      {
        id: 'handing-over',
        title: '让 AI 助手看章节、资产、文件和图片',
        intro: '消息里点到的内容，助手会自己去读，不用复制。',
        steps: [
          '在消息里输入 @ 和章节或资产名称的头几个字，按 Enter 选中。',
          '想问某一句话，就在章节里选中它，按 Ctrl+Shift+A（Mac 上是 ⌘⇧A），它会加进消息。',
          '点{ai.assistant.commandMenu.title}，选{ai.assistant.attachments.add}，或把它们拖进、粘贴进消息：文本、Word 文档、EPUB，以及 PNG、JPG、WebP 图片。',
        ],
        tips: '文件留在它的会话里，删除会话时一起删除。只有部分模型能看图片。',
      },
      {
        id: 'web',
        title: '让 AI 助手上网查资料',
        intro: '1880 年的灯塔看守人挣多少钱？助手会上网搜索，读公开的网页，回答时附上链接。',
        steps: [
          '写下问题，发送。在作品的对话里，会派一个帮手去查，它对你的书一无所知。',
          '读网页时，那一行会写明读完了几个。点开可以看到是哪些网页。',
          '点回答里的链接，网页会在你自己的浏览器里打开。',
        ],
        tips: '搜索的词会发给搜索服务 Exa 或 DuckDuckGo。需要登录的网页读不了。',
      },
      {
        id: 'deconstruct',
        title: '拆一本你佩服的书',
        intro: '助手读完一本书，写成一份报告：它抓住了谁，靠什么抓住，这些办法怎样用到你自己的故事里。',
        steps: [
          '点侧栏的{nav.references}，再点{deconstruction.create.title}。选一本导入过的书，或者点{deconstruction.create.import}，EPUB、Word 或文本文件都行。',
          '也可以在不属于任何作品的对话里输入「/deconstruct」，把书拖进消息里。',
          '说说你关心什么，或者直接发送。书长的话要分几次读，说「继续」，助手就从停下的地方接着读。',
          '在任何一条消息里输入「@」，就能引用这份报告，让助手照着它计划或写作。',
          '想照它的手法写自己的小说，可以请助手从报告里提取模板。',
        ],
        tips: '书的原文不会保存。重新打开程序后，把同一个文件再拖进来，助手会接着原来的草稿做。',
      },
      {
        id: 'rankings',
        title: '看看榜单上都是哪些书',
        intro: '各个平台的榜单，是读者现在在读的书。榜上的每一本都可以拆开看。',
        steps: [
          '点侧栏的{nav.references}，再点{rankings.discover}，选书的语言。',
          '{rankings.full}只打开一份榜单。点书名，会打开这本书自己的网页。',
          '点书旁边的{rankings.research}，会打开一个对话，消息已经写好。发送以后，助手会读这本书公开的网页。',
          '已经有人拆过的书，点{official.reports.one}就能看。',
        ],
        tips: '榜单跟着账号来，没有榜单就没有这一页。看过的内容，断网时也还在。',
      },
      {
        id: 'templates',
        title: '用模板写小说',
        intro: '模板写下一部小说的设计：人物、情节线、分卷和规则，名字留着以后填。一个设计能写很多部。',
        steps: [
          '点侧栏的{nav.references}，再点{templates.list.title}，按{templates.create}。也可以在搜索框旁边选{official.templates.official}，打开一个，按{official.templates.copy}。',
          '加上作品里会有的东西。每部都不一样的，在{templates.edit.asks}里做成变量：在文字下面点它，或者用双花括号写它的名字。',
          '感情线这样可有可无的部分，在那里做成选择：{templates.choice.omittable}。',
          '{novel.export.preview}里换几个名字，就看到会写成什么样。然后按{common.create}。',
          '按{templates.novel.title}，填好名字，新作品就在那里。',
        ],
        tips: '想和助手一起规划，打开那里的{dashboard.projectShelf.moreActions}，选{templates.edit.planWithAssistant}。你确认以前，什么都不会创建。',
      },
      {
        id: 'research-reports',
        title: '读研究报告，用到自己的书里',
        intro: '报告讲一本书怎样留住读者，图表都是从原文里数出来的。',
        steps: [
          '点侧栏的{nav.references}，再点{researchReferences.reports}。有几份是程序带来的，选{official.reports.official}就只看这些。',
          '选中一段话，可以在旁边写笔记，也可以问助手。{reportReader.notes}里点一条，就回到那段话。',
          '{reportReader.writeWithStep}会把这一步原样交给助手。',
          '{reportReader.createNovel}照报告的写法开始一部新作品；旁边的菜单可以把它用到已有的作品里。',
          '官方报告的末尾有按它写的模板，按{official.templates.copy}就是你自己的了。',
        ],
        tips: '没写完的笔记会留在{reportReader.notes}里，程序意外退出也不会丢。',
      },
      {
        id: 'commands',
        title: '用命令开头',
        intro: '命令让助手按某一项技能来做，比如计划一章。',
        steps: [
          '在消息开头输入 /，选一个命令。{ai.assistant.commandMenu.title}里也有同样的列表。',
          '在命令后面写上要求，比如「/create-skill 像第 1 章那样的声音」，然后发送。',
          '想知道一个命令做什么，就把鼠标停在上面。',
        ],
        tips: '会话会一直按这个命令来，直到你输入另一个。',
      },
      {
        id: 'reading-beside',
        title: '在对话旁边翻看',
        intro: '在助手自己的页面上，章节、计划和资产可以在对话旁边打开，看得到回答说的是什么。',
        steps: [
          '在关于你的作品的对话上方点{ai.assistant.expand}，旁边会列出全部章节。',
          '点一章就能读。回答写下的内容，列在那条回答下面的{ai.assistant.artifact.deliverables}里。',
          '助手刚改过的章节，会在原处标出改动。点{ai.assistant.dock.textOnly}隐藏标记，点{ai.assistant.continuation.undoWrite}恢复原文。',
        ],
        tips: '助手在别的页面旁边时放不下这些：这时当前作品的章节会直接在写作页打开。',
      },
      {
        id: 'old-conversations',
        title: '查找、置顶、重命名和删除会话',
        intro: '所有会话都保存在这台电脑上。',
        steps: [
          '点面板顶部的{ai.assistant.sessionHistory.title}，或在侧栏打开{nav.aiAssistant}，会话都列在那里。',
          '指向一个会话，打开它的菜单，选{ai.assistant.session.pin}、{ai.assistant.session.rename}或{ai.assistant.session.delete}。打开着的会话，点顶部的名字也能重命名。',
        ],
        tips: '删除会话不会改动作品。',
      },
      {
        id: 'long-conversations',
        title: '很长的对话，以及改说过的话',
        intro:
          '一个对话可以聊上几个月。对模型来说太长时，较早的部分会为助手压缩成摘要。你看到的原文一字不少。',
        steps: [
          '想马上压缩，就输入 /compact 发送。',
          '想看还剩多少，打开{nav.settings}的{nav.aiAssistant}，开启{settings.aiSession.showContextUsage}，输入框旁会多一个小圆环。',
          '想改之前说过的话，指着那条消息，点{ai.assistant.message.edit}。对话从那里重新开始。',
        ],
        tips: '修改消息时，助手已经写进作品的改动会保留。',
      },
      {
        id: 'author-memory',
        title: '助手在所有作品里都记得的事',
        intro: '对所有作品都有效的要求，存在作者记忆里。',
        steps: [
          '直接对助手说「以后都……」或「记住……」。',
          '想查看和修改，打开{nav.settings}的{nav.aiAssistant}，点{settings.aiMemory.manage}。',
          '不想让它用这些记忆，就关掉{settings.aiMemory.toggleLabel}。',
        ],
      },
      {
        id: 'novel-rules',
        title: '写作规则和作品记忆',
        intro: '写作规则说明这部作品怎么写，作品记忆是助手不能忘的事实。',
        steps: [
          '打开作品上方的{novel.destination.settings}，选择{novel.settings.nav.rules}，像讲给人听一样写下来。',
          '选择{novel.settings.nav.memory}，可以查看、修改和添加助手对这部作品的记忆。',
          '从某一章起才有效的记忆，助手在那一章之前不会知道。',
        ],
        tips: '也可以直接让助手写下一条规则，或者记住一件事。',
      },
      {
        id: 'skills',
        title: '让助手照你的办法做：技能',
        intro:
          '技能是写给助手的做法：什么时候用、怎么做、好的和差的例子。写下一次，助手以后照着做。程序自带的技能管着写正文、做计划和更新故事记录。',
        steps: [
          '在侧栏打开{nav.skills}，点{settings.skills.create}。可以说一句想要什么，让助手写，也可以选{settings.skills.editor.modeManual}。',
          '{settings.skills.editor.description}要写清楚：助手靠它判断要不要读这个技能。长例子放进{settings.skills.references.title}，用得上才读。',
          '列表里的开关决定助手用不用它。没有选{settings.skills.editor.autoTrigger}的技能，只有在消息开头输入「/」和它的名称才会用到。',
          '{settings.skills.market.title}里有别的作者分享的技能：先读一读，再按{settings.skills.market.add}。要分享自己的，打开它，按{settings.skills.share.action}。',
        ],
        tips: '内置技能可以关闭，内容不能改。',
      },
      {
        id: 'writing-style',
        title: '给一部作品选文风',
        intro: '绑定了文风，助手写这部作品时就一直照着它写。',
        steps: [
          '在作品上方打开{novel.destination.settings}，选{novel.settings.nav.skills}。',
          '点文风的名称可以先读它的内容，打开开关就绑定。已经有一种时，会问你要换成新的，还是两种都用。',
          '想要自己的文风，展开最接近的一种，点{novel.settings.skills.derive}。',
        ],
      },
      {
        id: 'approval-mode',
        title: '决定 AI 助手修改前要不要问你',
        intro: '每个会话都有审批模式。新会话每次修改前都会先问。',
        steps: [
          '打开消息下方的{ai.assistant.agentMode.title}。',
          '{ai.assistant.agentMode.manual}会把每次改动先给你看，只有已批准计划里各章的故事记录会直接写入；{ai.assistant.agentMode.auto}直接改作品，但删除内容，或改动立项企划、记忆和技能前，仍会问你。',
          '你在卡片上选过始终允许的操作，也列在这个菜单里，按{ai.assistant.agentMode.askAgain}即可收回。',
        ],
      },
      {
        id: 'model-providers',
        title: '选择回答你的模型',
        intro: 'AI 助手通过你自己的模型供应商回答：可以是供应商那里的账号，也可以是这台电脑上的服务器。',
        steps: [
          '点侧栏底部你的名字，选{nav.settings}，再选{nav.aiAssistant}。',
          '在{settings.models.textModels}里点{settings.models.addTextModel}，填写{settings.models.baseUrl}、{settings.models.apiKey}和{settings.models.model}。',
          '点{settings.models.testConnection}。有问题时，按钮旁会说明原因。最后点{common.save}。',
          '有好几个模型时，在输入框下面选由谁回答。每个会话一直用自己的模型，直到你在那里另选一个。其他事情交给哪个模型，在设置的{settings.models.workloads}里选。',
        ],
        comparison: {
          title: '什么事用什么模型',
          intro: '供应商的模型经常更换，所以按种类选。',
          headings: ['用途', '长处', '不足'],
          rows: [
            {
              name: '{settings.models.workload.daily_driver}',
              models: ['你用得起的最好的模型'],
              strength: '写长章节时，记得住你的文风、规则和情节。',
              tradeoff: '最贵，因为每次回答都要读很多内容。',
            },
            {
              name: '{settings.models.workload.easy}',
              models: ['又小又快的模型', '这台电脑上的模型'],
              strength: '起标题、写摘要，很快，几乎不花钱。',
              tradeoff: '文字平淡，看不出言外之意。',
            },
            {
              name: '{settings.models.workload.complex}',
              models: ['先思考再回答的模型'],
              strength: '做计划，找出许多章节之间的矛盾。',
              tradeoff: '一次回答可能要几分钟。',
            },
          ],
        },
        tips: '不需要密钥的服务器，随便填一个词就行。密钥加密保存在这台电脑上。',
      },
      {
        id: 'own-key',
        title: '模型供应商会读到什么，密钥从哪里来',
        intro: '用自己的密钥时，助手直接向你的供应商提问，它读到的内容也会发过去。',
        steps: [
          '想知道谁在回答，看输入框下面的按钮。其他事情由谁做，写在设置的{settings.models.workloads}里。',
          '不想再用某个供应商，就在{settings.models.textModels}里打开它，点{settings.models.delete}，密钥会一起删掉。',
        ],
        byok: {
          title: '自己的密钥',
          intro: '密钥相当于密码，供应商凭它知道由哪个账号付费。',
          quickStartTitle: '怎样得到密钥',
          quickStart: [
            {
              text: '在供应商那里注册账号，创建密钥，例如',
              href: 'https://platform.deepseek.com/api_keys',
              linkLabel: 'DeepSeek',
            },
            { text: '马上复制下来：大多数供应商只显示一次。' },
            { text: '在{settings.models.textModels}里填写，地址和模型名称照供应商写的填。' },
          ],
          exampleTitle: '示例：这台电脑上的服务器',
          exampleIntro: '不用付费，内容也不离开这台电脑。',
          exampleRows: [
            {
              field: '{settings.models.type}',
              value: '{settings.models.type.custom}',
              note: '自己的服务器都选这一项',
            },
            {
              field: '{settings.models.baseUrl}',
              value: 'http://localhost:11434/v1',
              note: '以服务器自己写的为准',
            },
            { field: '{settings.models.apiKey}', value: '随便一个词', note: '这种服务器不需要密钥' },
            { field: '{settings.models.model}', value: '服务器列表里的名称', note: '一个字母都不能差' },
          ],
          exampleNote: '保存之前，先点{settings.models.testConnection}。',
          paramsTitle: '还能设置什么',
          paramsIntro: '大多不用改。',
          params: [
            {
              name: '{settings.models.contextWindow}',
              desc: '模型一次能读多少。填得太小，它很早就会忘；填得太大，请求会被拒绝。',
            },
            { name: '{settings.models.maxTokens}', desc: '除非回答总是太长，否则留空。' },
            { name: '{settings.models.apiMode}', desc: '服务器看不懂请求时，换另一种试试。' },
            { name: '{settings.models.supportVisual}', desc: '开启后才会把图片发给它。' },
          ],
          freeSourcesTitle: '不用付费的模型',
          freeSourcesIntro: '这些程序在你自己的电脑上运行模型，电脑最好有一块好显卡。',
          freeSources: [
            {
              name: 'Ollama',
              tag: '免费',
              desc: '在后台运行。',
              linkLabel: 'ollama.com',
              href: 'https://ollama.com',
            },
            {
              name: 'LM Studio',
              tag: '免费',
              desc: '在窗口里选择模型。',
              linkLabel: 'lmstudio.ai',
              href: 'https://lmstudio.ai',
            },
          ],
          privacyTitle: '发送什么，发给谁',
          privacyNotice:
            '供应商会收到你的消息和其中的文件、图片，以及助手为了回答而读到的内容：小说总纲和写作规则、章节、资产、故事记录、它记得的关于你的事。小说的其他内容不会发送。请求从这台电脑直接发到你填的地址，密钥也不会发往别处。供应商把收到的内容保留多久、会不会用来训练，以它自己的条款为准。',
        },
      },
      {
        id: 'novel-from-an-idea',
        title: '和助手一起搭起一部作品和它的世界',
        intro: '说一个构思，助手会创建作品，写好角色、关系、情节线、分卷和章节。每一项都由你决定。',
        steps: [
          '在侧栏打开{nav.aiAssistant}，开始一个对话，说说这部作品讲什么。',
          '看每张卡片。点{ai.assistant.approval.approve}，或者点{ai.assistant.approval.reject}，写明想怎么改。',
          '回答下面的{ai.assistant.artifact.deliverables}列出做好的内容，点书名就打开作品。',
          '可以在同一个对话里继续，也可以到作品自己的对话里：加一个反派、添几章、定写作规则，或者直接写一章正文。',
        ],
        tips: '助手在章节里发现新的情节线时，由你在卡片上决定：{assets.plotlines.proposals.acceptAsNew}，或者并入已有的一条。想让它一直记住什么，就说“记住”，它会记下你的原话。',
      },
      {
        id: 'assistant-chapters',
        title: '和助手一起计划、写一章',
        intro: '助手先看上一章怎么结束，提出接下来发生什么，你同意了才写正文。',
        steps: [
          '打开小说，再打开旁边的 AI 助手，告诉它写哪一章。还没有这一章，它会先新增。',
          '看它的写作计划。点{ai.assistant.approval.approve}，或者点{ai.assistant.approval.reject}，写明想怎么改。',
          '接着它会给你看正文。正文也要你批准，才会写进章节。',
          '想收回正文，就在对话里点开那一行，再点{ai.assistant.continuation.undoWrite}。',
          '旁边的{ai.assistant.fork.entry}让这一章再写一两版，也可以请别的模型写；正文还在等你批准时，卡片上也有它。比较以后，在想要的那一版点{editor.rewrite.accept}；撤销就回到换之前的那一版。关闭程序或改动正文以后，就不能再看几版了。',
        ],
        tips: '助手等你决定的时候，你在这一章里写的字都会留下。只有你改了同一处，或者它要替换整章时，它才会重新提出改动。原来的正文也在这一章的历史版本里。',
      },
      {
        id: 'subagents',
        title: '几章同时写',
        intro:
          '计划好的章节，助手可以交给几个子智能体同时写，你照样写你的那一章。子智能体也能在小说里查东西。',
        steps: [
          '让助手先把这几章计划好，点{ai.assistant.approval.approve}。然后告诉它哪几章一起写。',
          '每一章它都会先问你，能不能让子智能体来写。你同意了，正文就直接写进那一章，不再问。',
          '每个子智能体在对话里占一行，点开就能看到它在做什么。想让它停下来，点{ai.assistant.composer.stop}。',
          '想收回其中一章，在那里点开那一行，再点{ai.assistant.continuation.undoWrite}。',
        ],
        tips: '子智能体有不清楚的地方，问的是助手，不是你。助手这时已经答完你的话，就等你发下一条消息，它再一起回答。',
      },
      {
        id: 'story-record',
        title: '让故事记录跟上正文',
        intro: '助手会记下一章里发生的事：事件、谁知道了什么、每条情节线还欠读者什么。后面的章节都以它为准。',
        steps: [
          '打开这一章，点正文上方的{editor.storyRecord.never}。请求会写在输入框里，发送就行。',
          '看它要记下什么，再点{ai.assistant.approval.approve}。正文不会变。',
          '以后改了这一章，这个按钮会告诉你。再点一次就好。',
          '随时可以问助手某一章开始之前的情况：谁在哪里、谁知道那封信、哪个承诺该兑现了。',
        ],
        tips: '你亲手改过的记录会留着。助手要改动它，或者要撤回任何记录，都会先问你，不论哪种模式。',
      },
    ],
  },
  {
    title: '程序',
    sections: [
      {
        id: 'appearance',
        title: '外观与语言',
        intro: '界面有浅色和深色，支持六种语言。',
        steps: [
          '点侧栏底部你的名字，选{nav.settings}。',
          '在{settings.theme}里选{settings.theme.light}、{settings.theme.dark}或{settings.theme.system}。',
          '在{settings.languageSection}里选{settings.language}。',
        ],
      },
      {
        id: 'tours',
        title: '跟着导览认识界面',
        intro: '导览会一处一处指给你看。按 Esc 随时结束。',
        steps: [
          '打开{settings.title}，开始{tour.settings.title}：从书架到设置，一共五步。',
          '资产库和技能页有自己的导览：点页面上方的{tour.help.aria}。',
          '{tour.aiQuality.title}也在{settings.title}里，说明助手动笔前会读什么。',
        ],
      },
      {
        id: 'shortcuts',
        title: '键盘快捷键',
        intro: '有快捷键的操作都列在一个面板里，也可以直接在那里执行。',
        steps: [
          '按 Ctrl+K（Mac 上是 ⌘K）。{command.palette.title}列出现在能做的事和对应的按键。',
          '输入几个字，按回车。',
        ],
        tips: 'Ctrl+I 打开 AI 助手，Ctrl+N 新增一章，Ctrl+F 在章节里查找。Mac 上用 ⌘ 代替 Ctrl。要改按键，在设置的{shortcuts.title}里按下新的按键。',
      },
      {
        id: 'notifications',
        title: '通知',
        intro: '你在做别的事时，助手做完了，或者在等你决定，左上角的铃铛会告诉你。',
        steps: [
          '点铃铛查看最近的通知。点一条通知，就到它说的地方。',
          '{notifications.viewAll}打开完整的列表，在那里可以选{notifications.readAll}或{notifications.clearAll}。',
        ],
      },
      {
        id: 'account',
        title: '登录、退出和切换账号',
        intro: '小说属于你的账号，保存在这台电脑上。不登录就什么都不会保存。',
        steps: [
          '点侧栏底部的{auth.login}，在浏览器里完成登录。',
          '要退出，点那里你的名字，选{auth.logout}。小说还在这台电脑上，再次登录就能看到。',
          '要换账号，先退出，再用另一个账号登录。每个账号有自己的小说、会话和设置。',
        ],
      },
      {
        id: 'backup',
        title: '备份',
        intro: '备份就是复制两个文件夹：里面有你的全部小说、设置和账号。',
        steps: [
          '先关闭程序。',
          '把两个文件夹复制到另一块硬盘上。Linux 上是 `~/.config/lark-spindle-dev` 和 `~/.local/share/lark-spindle-backend`；Mac 上是 `~/Library/Application Support` 里的 `lark-spindle-dev` 和 `lark-spindle-backend`；Windows 上是 `%APPDATA%\\lark-spindle-dev` 和 `%LOCALAPPDATA%\\lark-spindle-backend`。',
          '要恢复时，把它们放回原处，再重新登录。',
        ],
      },
      {
        id: 'this-computer',
        title: '看看这台电脑上存了什么，或者全部清除',
        intro: '设置会告诉你小说占了多少空间。电脑要交给别人时，也在那里清除全部数据。',
        steps: [
          '在设置里打开{settings.tab.local}。',
          '先留好要保留的：打开云同步，或者导出小说。从没同步过的，清除后无法恢复。',
          '如果助手正在工作，先停止它，再点{settings.dataReset.title}旁边的按钮。',
          '输入要求的文字，点{settings.dataReset.confirmAction}。程序会清除所有账号的数据，然后自己重新启动。',
        ],
        tips: '要删除云端的账号，在{settings.tab.account}里选{settings.accountDeletion.title}。',
      },
      {
        id: 'limits',
        title: '程序做不到的事：调整章节顺序、斜体、拼写检查、打印',
        intro: '有些功能别的写作软件有，这里没有，也没有设置能打开。',
        stepsTitle: '没有的功能',
        steps: [
          '章节可以移到别的卷，但不能在一卷里调整顺序。',
          '正文是纯文本，没有斜体、粗体和图片。输入的 Markdown 符号会原样留在正文里，导入的稿子不保留格式。',
          '查找和替换一次只管一章。要在好几章里改同一个词，可以请助手来改。',
          '正文里没有拼写检查。',
          '导出的文件里有章，没有卷。',
          '程序不能打印：先导出小说，再用别的程序打印。',
        ],
      },
      {
        id: 'updates',
        title: '换上新版本',
        intro: '安装好的程序会自己查找并下载新版本，什么时候安装由你决定。',
        steps: [
          '新版本准备好以后，侧栏底部你的名字上方会出现{updates.sidebarReady}。点它：文字会先保存，程序随后重新启动。',
          '如果助手正在工作，程序会告诉你，并带你过去。停止以后再点一次。',
          '想自己来选，在设置里打开{settings.tab.local}，那里有{updates.check}、{updates.skip}和{updates.automatic}。',
        ],
        tips: '每个版本带来了什么，写在{updates.releaseNotes}里。读过一次，没有网络也能再看。',
      },
      {
        id: 'cloud-sync',
        title: '在另一台电脑上接着写',
        intro: '打开云同步以后，小说会存进你的账号，你的其他电脑也有。打开之前，小说只在这台电脑上。',
        steps: [
          '在{nav.home}页上点{dashboard.cloudSyncNudge.enable}，等它说已经打开。',
          '在另一台电脑上用同一个账号登录，也点{dashboard.cloudSyncNudge.enable}，小说就会出现在书架上。',
          '要关掉，在设置里关{settings.cloudSync}。这台电脑上的小说都还在。',
        ],
        tips: '没有网络也能写，连上以后自动补齐。两台电脑写在同一段里的文字都会留下。会话不会同步。',
      },
    ],
  },
]
