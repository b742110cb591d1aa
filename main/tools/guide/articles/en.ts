import type { Articles } from './article.ts'

/** For everyone whose interface is not Chinese. */
export const en: Articles = [
  {
    title: 'Novels',
    sections: [
      {
        id: 'new-novel',
        title: 'Start a novel',
        intro: 'A novel begins with an idea or a title. Everything else can be changed later.',
        steps: [
          'Open {nav.home} in the sidebar and press {dashboard.createNovel.title}.',
          '{common.creation.ai}: write down your idea, press {common.creation.continueWithAi} and send the message. The assistant works out people, plotlines and chapters with you.',
          '{common.creation.manual}: fill in {dashboard.createNovel.titleLabel} and {dashboard.createNovel.genreLabel}, choose {dashboard.createNovel.languageLabel}, and press {dashboard.createNovel.submit}. The novel opens where chapters are written.',
        ],
        tips: 'The language of the prose is chosen for each novel and has nothing to do with the language of the interface.',
      },
      {
        id: 'import',
        title: 'Import a manuscript',
        intro:
          'What you have written elsewhere becomes a novel with chapters: a text, Markdown or Word file.',
        steps: [
          'Open {nav.home} in the sidebar and press {import.dialog.title}.',
          'Choose the file. Its chapters are listed as they were found; change their titles, or press {import.dialog.mergePrevious} where one was cut in two.',
          'Press {import.dialog.commit}. The file itself stays as it is.',
        ],
        tips: 'If your headings aren’t like “Chapter 12”, describe them under {import.dialog.patternLabel}.',
      },
      {
        id: 'export',
        title: 'Export a novel',
        intro: 'A novel can be exported whole or in part, as plain text, Markdown, Word document or e-book.',
        steps: [
          'Open the novel, then {novel.hero.moreActions} at its top right, and choose {novel.export.sectionTitle}.',
          'Choose a {novel.export.purpose}, or a {novel.export.format} of your own, and which chapters go in.',
          'Press {novel.export.submit} and choose where the file belongs. The dialog then says where it lies.',
        ],
        tips: 'As plain text, a novel can also be laid out for a publishing platform. To publish a single chapter, open {editor.header.chapterMenu} over its text and choose {editor.platformCopy.openButton}.',
      },
      {
        id: 'work-home',
        title: 'See how far a novel has come',
        intro:
          'A novel from the shelf opens where you were in it last. Its first page shows how far the book has come.',
        steps: [
          'Open {novel.destination.workHome} above the novel. There stand its overview, its length, and what you have written today and in the days before.',
          'Choose a chapter under {novel.recentWriting.title} to go on with it.',
          'A novel that was made from a template also has {novel.tasks.title}: tick what is done.',
        ],
        tips: 'To change the title, the cover or the overview, open {novel.hero.moreActions} at the top right and choose {novel.hero.editInfo}.',
      },
      {
        id: 'cover',
        title: 'Give a novel its cover',
        intro:
          'Every novel has a cover, drawn from its title and genre. Your own picture can take its place.',
        steps: [
          'Open the novel, then {novel.hero.moreActions} at its top right, and choose {novel.hero.editInfo}.',
          'Choose your picture beside the title: a PNG, JPG or WebP. Then press {common.save}.',
        ],
        tips: 'Title, genre and {novel.metadata.overview} are changed there, too.',
      },
      {
        id: 'trash',
        title: 'Delete novels and chapters, and restore deleted ones',
        intro:
          'What you delete goes to the trash first: novels until you delete them forever, chapters and volumes for 30 days.',
        steps: [
          'To delete a novel, point at it on the {dashboard.projectShelf.title}, open {dashboard.projectShelf.moreActions} and choose {dashboard.projectShelf.deleteNovel}.',
          'To delete a chapter, point at it in the list of chapters, open its menu and choose {editor.tree.deleteChapter}.',
          'To bring something back, open {nav.trash} in the sidebar and press {trash.restore}.',
        ],
        tips: 'With cloud sync on, a name or an outline may be changed differently on two computers. Choose there which text stays.',
      },
    ],
  },
  {
    title: 'Writing',
    sections: [
      {
        id: 'chapters',
        title: 'Chapters and volumes',
        intro:
          'Chapters stand in the list beside the prose, under their volumes. Within one, their order can’t be changed.',
        steps: [
          'Press {editor.tree.newChapter} or {editor.tree.newVolume} above the list.',
          'To change a title, a volume or an outline, point at the chapter, open its menu and choose {editor.tree.editChapter}.',
          'While you write, {editor.header.chapterNotes} above the prose shows the outline of the chapter.',
        ],
        tips: 'There is nothing to save by hand. The line below the prose says when your text was saved last.',
      },
      {
        id: 'outline',
        title: 'Plan volumes and chapters in the outline',
        intro:
          'The outline shows what each volume and chapter is to tell. The assistant reads it before it writes.',
        steps: [
          'Open {novel.destination.outline} above the novel, and choose a volume.',
          'Press a text to change it where it stands. It is saved as soon as you leave it.',
          'Beside each chapter, choose through whose eyes it is told.',
        ],
        tips: 'If a text was changed elsewhere while you were writing, you see both and choose.',
      },
      {
        id: 'writing-room',
        title: 'How the writing room looks',
        intro: 'You can hide everything but the chapter, and choose how its prose looks.',
        steps: [
          'Open {editor.header.chapterMenu} above the prose.',
          '{editor.viewOptions.immersive} leaves only the chapter on the screen; {editor.viewOptions.focusParagraph} dims all paragraphs but yours.',
          'Under {editor.readingPrefs.title} choose {editor.readingPrefs.font} and {editor.readingPrefs.fontSize}.',
        ],
      },
      {
        id: 'prose-marks',
        title: 'Why words are underlined',
        intro:
          'Worn phrases and words to avoid have a dotted line, banned and risky words a red one, names of the story world a thin one in the colour of their kind. Nothing of it gets into the text.',
        steps: [
          'Rest the pointer on marked words to read why. There you can also hear no more of it, in this novel or in all.',
          'Click a name to see who or what it is. To be without these lines, open {editor.header.chapterMenu} above the prose and switch off {editor.viewOptions.assetHighlight}.',
          'Open {settings.title} and choose {novel.destination.writing}: there are the {textLint.category.avoid}, the {textLint.category.banned}, how much is marked, and the way back for hints that are off.',
          'Which {textLint.platformWords} count in a novel stands in that novel, under {novel.destination.settings}, {novel.settings.nav.checks}.',
        ],
        tips: 'Stock phrases and platform words are known for Chinese prose alone. Your own lists count in every language. The assistant can check a chapter in the same way.',
      },
      {
        id: 'consistency-review',
        title: 'Contradictions, and how a chapter reads',
        intro:
          'Each chapter whose story record is brought up to date is compared with all that came before. What contradicts it gets an amber line in the prose, and a number in the list of chapters.',
        steps: [
          'Click the marked words to read what they contradict and to open the earlier chapter. {editor.rewrite.send} has the sentence written anew, and you decide whether to take it. {editor.findings.intentional} keeps later reviews from naming it again; {editor.findings.dismiss} takes away this one.',
          'Open {editor.report.title} above the prose to see all issues of the chapter. It also shows how dialogue and sentences run from beginning to end, how the chapter closes, and its prose hints.',
          'Press {editor.report.beats.generate} there to have a model mark what each passage does to its reader.',
          'After you have changed a chapter, press {editor.storyRecord.never} above the prose to have it reviewed again.',
        ],
        tips: 'Reviews use your model. To do without them, open {settings.title}, {novel.destination.writing}, and switch off {settings.consistencyReview.title}.',
      },
      {
        id: 'rewriting',
        title: 'See other versions of a passage',
        intro:
          'Select words in a chapter, and a model writes them anew. Nothing changes in the chapter until you take a version.',
        steps: [
          'Select the passage. Say beneath it what to change, or begin with {editor.rewrite.polish}, {editor.rewrite.shorten}, {editor.rewrite.expand} or {editor.rewrite.rephrase}; then press Enter.',
          'Under {editor.rewrite.moreOptions} you choose how many versions are written at once. With several models each can write one: who wrote which stays hidden until you choose. The model that you pick so writes the next versions, until you press {ai.assistant.model.forgetPick} in the list of models below your message to the assistant.',
          'Look through the versions and choose {editor.rewrite.accept} (Ctrl+Enter, ⌘Enter on a Mac). {editor.rewrite.stop} keeps what is written so far, and {editor.rewrite.discard} leaves the passage as it is.',
        ],
        tips: 'Ctrl+Z (⌘Z) brings the old text back in one step. The model knows the novel’s writing rules and styles, and whom the passage names.',
      },
      {
        id: 'find-and-replace',
        title: 'Find and replace words in a chapter',
        intro: 'Ctrl+F (⌘F on a Mac) finds words in the open chapter and writes others in their place.',
        steps: [
          'Open the chapter, press Ctrl+F and type what you are looking for. Enter goes to the next place, Shift+Enter to the one before.',
          'Fill in {editor.find.replacement}. {editor.find.replace} changes one place, {editor.find.replaceAll} changes all of them.',
          'To rename somebody with a short name, switch on {editor.find.wholeWords} first.',
        ],
        tips: 'Small letters also find capitals, while a capital finds only capitals. One undo takes back all that was replaced at once.',
      },
      {
        id: 'revisions',
        title: 'Earlier versions of a chapter',
        intro:
          'Earlier versions of a chapter are kept, so that you can compare them with what stands there now and go back.',
        steps: [
          'Open the chapter and press {editor.sidePanel.history} above the prose.',
          'Press {editor.sidePanel.viewDiff} beside a version to see what has changed since.',
          'Press {editor.revision.restoreButton} to go back to it. The present text stays among the versions.',
        ],
      },
      {
        id: 'chapter-notes',
        title: 'An author’s note for readers, and a note to yourself',
        intro:
          'Each chapter can have a note to its readers, and each novel a line about where you want to go on. Neither gets into the prose.',
        steps: [
          'Open {editor.header.chapterNotes} above the prose and write under {editor.authorNote.label}. It saves itself, and an export can take it along.',
          'Below the list of chapters, write under {product.resume.title} what comes next, and press {product.resume.save}. You see it when you open the novel again.',
        ],
      },
      {
        id: 'reading-aloud',
        title: 'Have a chapter read aloud, or dictate it',
        intro:
          'You can hear a chapter in the language of its novel, and speak instead of typing where your computer can write down what is said.',
        steps: [
          'Put the caret where the reading is to begin, or select a passage, and press {editor.readAloud.start} above the prose.',
          'While it reads, speed and voice are chosen beside the pause. You can write on meanwhile.',
          'To dictate, click where the words belong and press {voice.start}. After eight seconds of silence it ends by itself.',
        ],
        tips: 'Without a {voice.start} button, this computer has no program that understands speech. On Linux, reading aloud needs a speech service such as speech-dispatcher.',
      },
      {
        id: 'daily-goal',
        title: 'Your daily word goal',
        intro:
          'Every day has a goal of 2,000 words until you set your own. What you write in any chapter of any novel counts toward it.',
        steps: [
          'Open {nav.home} in the sidebar.',
          '{dashboard.goal.label} shows how many words you have written today and when you are likely to be done.',
          'Press the number of the goal to change it. {settings.title} has it too, under {settings.dailyGoal}.',
        ],
        tips: 'Words that you cut count against the day. Below the goal you see how much you wrote on each day of the month.',
      },
      {
        id: 'writing-pet',
        title: 'A pet that keeps you company',
        intro:
          'A small animal cheers when a chapter or the day reaches its goal, suggests a break after 50 minutes of writing, and says when the assistant has answered.',
        steps: [
          'Open {settings.title} and turn on {pets.enabled} under {pets.title}. Choose an animal there, and name it.',
          'Drag it wherever you like, or move it with Shift and the arrow keys. {pets.resetPosition} brings it back.',
          'Rest the pointer on it to see how the chapter and the day stand.',
        ],
        tips: 'It says nothing by itself while only the chapter is on the screen. To change that, turn off {pets.hideInFocus}.',
      },
    ],
  },
  {
    title: 'Story world',
    sections: [
      {
        id: 'assets',
        title: 'Keep people, places and things on record',
        intro:
          'The record of your story holds its characters, locations, items, factions, rules and events. The AI assistant reads it before it writes.',
        steps: [
          'Open {novel.destination.referenceLibrary} above a novel. {assets.globalLibrary.title} in the sidebar shows those of all novels.',
          'Press {assets.toolbar.create} and say what it is called. {assets.detail.coreSetting} is what the assistant always reads. Under {assets.workbench.aliasesLabel} stands what else the chapters call it.',
          'Under {assets.aiCreate.fromDescription} the model drafts several at once, and you choose which ones to create.',
          'For a series, {assets.fromLibrary.open} brings in whoever another novel has. Each novel keeps its own account of them.',
          'Press an entry to see what is known of it: how things stand now, what a character knows, and the chapters that name it.',
          'When something changes in the story, edit the entry, type how it stands now, and choose {assets.workbench.stateVerbRecord}.',
        ],
        tips: 'A picture, tags and the point of view of a chapter are optional. Deleting an asset is final: it does not go to the trash.',
      },
      {
        id: 'relationships',
        title: 'Say who is what to whom, and since when',
        intro: 'A relationship holds from the start of the story or from one of its chapters on.',
        steps: [
          'Open {novel.destination.referenceLibrary} in the novel, press a character, then {assets.form.createRelation}.',
          'Choose the other one, name the relationship, and choose the chapter under {assets.form.relationAnchorLabel}.',
          'To change it, press the relationship, then {assets.form.editRelation}. {assets.workbench.stateVerbRecord} keeps what held before.',
          '{assets.form.terminateRelation} says that it is over from a chapter on. {assets.form.retractRelation} takes it back as if it had never been.',
        ],
        tips: '{assets.graph.open} draws the relationships of the others, too, up to five steps away. Each further press on a line takes the next relationship of the two.',
      },
      {
        id: 'plotlines',
        title: 'Follow plotlines and foreshadowing',
        intro:
          'A plotline is a thread of the story. You see which chapters moved it, and for how long it has been waiting.',
        steps: [
          'Open {novel.destination.outline} above the novel and choose {novel.outline.plotlines}. Press one to read what its latest chapters did.',
          'Under “{novel.outline.foreshadowing}” stands what readers still wait for, the most urgent first.',
          'The assistant finds new plotlines when it updates the story record. Choose {assets.plotlines.proposals.attach}, {assets.plotlines.proposals.acceptAsNew} or {assets.plotlines.proposals.discard}.',
        ],
        tips: 'The pencil beside a plotline opens what it is for. There you can also give it up, or tell the assistant how to treat it.',
      },
      {
        id: 'timeline',
        title: 'Put the events of a story in order',
        intro: 'The timeline shows when things happened, whichever chapter tells of them.',
        steps: [
          'Open {novel.destination.referenceLibrary} in the novel, choose {assets.types.event}, and stay in {assets.toolbar.listView}.',
          'Drag an event to where it belongs. It stays within its era.',
          'Press {assets.timeline.era.title} to add eras, name them and put them in order. Edit an event to choose its era.',
          '{assets.timeline.order.title} keeps note of events whose order must not change.',
        ],
      },
    ],
  },
  {
    title: 'AI assistant',
    sections: [
      {
        id: 'conversations',
        title: 'Talk with the AI assistant',
        intro: 'The AI assistant answers beside the novel, so you can write on while it works.',
        steps: [
          'In a novel press {nav.aiAssistant} above the page. In any place, the shortcut Ctrl+I (⌘I on a Mac) does the same.',
          'Write your question and press Enter. Shift+Enter begins a new line.',
          'Choose at the top of the pane which novel you talk about.',
          '{ai.assistant.newConversation} begins anew; {ai.assistant.expand} gives the conversation the whole page.',
        ],
        tips: 'What you have written and not sent stays with its conversation, also after a restart.',
      },
      {
        id: 'handing-over',
        title: 'Point the assistant at chapters, assets, files and pictures',
        intro: 'What you name in a message the assistant reads itself. You need not copy it.',
        steps: [
          'Type @ in your message and the first letters of a chapter or an asset, then press Enter to choose it.',
          'To ask about a sentence, select it in the chapter and press Ctrl+Shift+A (⌘⇧A on a Mac). It is added to your message.',
          'Press {ai.assistant.commandMenu.title}, then {ai.assistant.attachments.add}, or drop or paste them into the message: text, Word files, EPUBs, and pictures as PNG, JPG or WebP.',
        ],
        tips: 'Files stay with their conversation and are deleted with it. Only some models can look at pictures.',
      },
      {
        id: 'web',
        title: 'Let the assistant look things up on the web',
        intro:
          'What did a lighthouse keeper earn in 1880? The assistant searches the web, reads public pages and answers with links to them.',
        steps: [
          'Ask your question and send it. In a novel’s conversation, a helper looks it up that knows nothing of your book.',
          'While it reads, the row of the call says how many pages are done. Press the row to see which.',
          'Press a link in the answer to open the page in your own browser.',
        ],
        tips: 'The words of a search go to the search service Exa or to DuckDuckGo. Pages that ask for a sign-in can’t be read.',
      },
      {
        id: 'deconstruct',
        title: 'Take a book apart that you admire',
        intro:
          'The assistant reads a book and writes a report on how it works: whom it grips, by what, and how you can do the same in your own story.',
        steps: [
          'Open {nav.references} in the sidebar and press {deconstruction.create.title}. Choose a book that you have imported, or press {deconstruction.create.import}: an EPUB, Word or text file.',
          'Or type “/deconstruct” in a conversation that belongs to no novel, and drop the book into the message.',
          'Say what you care about, or just send the message. A long book takes several: “go on” continues where the assistant has stopped.',
          'Type “@” in any message to point at the report. The assistant then plans or writes with it.',
          'To write a novel of your own by its methods, ask for a template made from the report.',
        ],
        tips: 'The text of the book is never saved. After a restart, drop the same file again, and the assistant goes on with its draft.',
      },
      {
        id: 'rankings',
        title: 'See which books lead the charts',
        intro:
          'The charts of several platforms show what readers read now. Any book on them can be taken apart.',
        steps: [
          'Open {nav.references} in the sidebar, then {rankings.discover}, and choose the language of the books.',
          '{rankings.full} opens one chart alone. A title leads to the page of its book.',
          'Press {rankings.research} beside a book. A conversation opens with the message written: send it, and the assistant reads what the book’s page shows to everybody.',
          '{official.reports.one} opens what has been found out about a book already.',
        ],
        tips: 'The charts come with your account; without any there is no such tab. What you have seen stays when you are offline.',
      },
      {
        id: 'templates',
        title: 'Write novels from a template',
        intro:
          'A template holds the design of a novel: people, plotlines, volumes and rules, with names to fill in. One design serves many novels.',
        steps: [
          'Open {nav.references} in the sidebar, then {templates.list.title}, and press {templates.create}. Or choose {official.templates.official} beside the search, open one, and press {official.templates.copy}.',
          'Add what the novel will have. Whatever differs from one novel to the next is a variable under {templates.edit.asks}: choose it below a text, or type its name in double braces.',
          'A love story or another part that can be missing is a choice there: {templates.choice.omittable}.',
          '{novel.export.preview} shows what becomes of it with other names. Then press {common.create}.',
          'Press {templates.novel.title}, fill in the names, and the novel stands there.',
        ],
        tips: 'To plan the novel with the assistant, open {dashboard.projectShelf.moreActions} there and choose {templates.edit.planWithAssistant}. Nothing is created before you agree.',
      },
      {
        id: 'research-reports',
        title: 'Read a research report, and use it',
        intro: 'A report shows how a book holds its readers, with figures counted in its text.',
        steps: [
          'Open {nav.references} in the sidebar, and there {researchReferences.reports}. Some come with the program: {official.reports.official} shows them alone.',
          'Select a passage to write a note beside it, or to ask the assistant about it. {reportReader.notes} leads back to each.',
          '{reportReader.writeWithStep} hands a step to the assistant as it is.',
          '{reportReader.createNovel} begins a novel by the methods of the report. The menu beside it takes them into one that you have.',
          'At the end of an official report stands the template that was made from it. {official.templates.copy} makes it yours.',
        ],
        tips: 'A note that you have left unfinished waits under {reportReader.notes}, also after a crash.',
      },
      {
        id: 'commands',
        title: 'Begin a message with a command',
        intro: 'A command makes the assistant work by one of its skills, such as planning a chapter.',
        steps: [
          'Type / at the beginning of your message and choose a command. {ai.assistant.commandMenu.title} has the same list.',
          'Say behind it what you want, such as “/create-skill a voice like chapter 1”, and send the message.',
          'To read what a command does, point at it.',
        ],
        tips: 'The conversation keeps to the command until you type another one.',
      },
      {
        id: 'reading-beside',
        title: 'Read beside the conversation',
        intro:
          'On the assistant’s own page, chapters, plans and assets open beside the conversation, so that you see what an answer is about.',
        steps: [
          'Press {ai.assistant.expand} above a conversation about your novel. All its chapters stand beside it.',
          'Press a chapter to read it. What an answer has written is listed under {ai.assistant.artifact.deliverables} below that answer.',
          'A chapter that the assistant has just changed shows the change in its place. {ai.assistant.dock.textOnly} hides it, {ai.assistant.continuation.undoWrite} takes it back.',
        ],
        tips: 'Beside another page there is no room for this: a chapter of the open novel then opens where you write it.',
      },
      {
        id: 'old-conversations',
        title: 'Find, pin, rename and delete conversations',
        intro: 'All conversations are kept on this computer.',
        steps: [
          'Press {ai.assistant.sessionHistory.title} at the top of the pane, or open {nav.aiAssistant} in the sidebar, where they are listed.',
          'Point at a conversation and open its menu to choose {ai.assistant.session.pin}, {ai.assistant.session.rename} or {ai.assistant.session.delete}. The open one is also renamed by pressing its name at the top.',
        ],
        tips: 'Deleting a conversation changes nothing in your novels.',
      },
      {
        id: 'long-conversations',
        title: 'Long conversations, and saying something else instead',
        intro:
          'A conversation can go on for months. When it becomes too long for its model, the older part is summed up for the assistant. You still see every word.',
        steps: [
          'To have that done at once, type /compact and send it.',
          'To see how much room there is, open {nav.settings}, {nav.aiAssistant}, and turn on {settings.aiSession.showContextUsage}. A small ring then stands beside the message field.',
          'To say something else instead of an earlier message, point at it and press {ai.assistant.message.edit}. The conversation starts again from there.',
        ],
        tips: 'Changes that the assistant has made in your novel stay when you edit a message.',
      },
      {
        id: 'author-memory',
        title: 'What the assistant remembers in all novels',
        intro: 'Wishes that hold for everything you write are kept as author memory.',
        steps: [
          'Tell the assistant “from now on” or “remember”, in your own words.',
          'To see and change what it remembers, open {nav.settings}, {nav.aiAssistant}, and press {settings.aiMemory.manage}.',
          'To have it use none of that, turn off {settings.aiMemory.toggleLabel}.',
        ],
      },
      {
        id: 'novel-rules',
        title: 'Writing rules and memories of a novel',
        intro: 'Rules say how a novel is written. Memories are facts that the assistant must not forget.',
        steps: [
          'Open {novel.destination.settings} above the novel and choose {novel.settings.nav.rules}. Write them as you would explain them to a person.',
          'Choose {novel.settings.nav.memory} to see, change and add what the assistant remembers of this novel.',
          'Of a memory that holds only from a chapter on, the assistant knows nothing before it.',
        ],
        tips: 'You can also tell the assistant to write a rule down, or to remember something.',
      },
      {
        id: 'skills',
        title: 'Have the assistant work your way: skills',
        intro:
          'A skill tells the assistant how to do something: when, exactly how, with good and bad examples. Write it down once, and it works that way from then on. The skills that come with the program are for writing chapters, planning them and keeping the story record.',
        steps: [
          'Open {nav.skills} in the sidebar and press {settings.skills.create}. Say what you want and let the assistant write it, or choose {settings.skills.editor.modeManual}.',
          'Be clear under {settings.skills.editor.description}: by that the assistant decides whether to read the skill. Long examples go into {settings.skills.references.title}, which it reads only when it needs them.',
          'The switches in the list say which skills it uses. One without {settings.skills.editor.autoTrigger} starts only when a message begins with “/” and its name.',
          'Under {settings.skills.market.title} stand the skills that other authors share. Read one, then press {settings.skills.market.add}. To share one of yours, open it and press {settings.skills.share.action}.',
        ],
        tips: 'A built-in skill can be switched off, but its text can’t be changed.',
      },
      {
        id: 'writing-style',
        title: 'Choose a writing style for a novel',
        intro: 'Once a novel has taken on a style, the assistant always writes it that way.',
        steps: [
          'Open {novel.destination.settings} above the novel and choose {novel.settings.nav.skills}.',
          'Press the name of a style to read it, and its switch to take it on. If the novel has one already, you are asked whether the new one takes its place or joins it.',
          'For a style of your own, open the one that comes closest and press {novel.settings.skills.derive}.',
        ],
      },
      {
        id: 'approval-mode',
        title: 'Decide whether the assistant asks before it changes something',
        intro: 'Each conversation has an approval mode. A new one asks before every change.',
        steps: [
          'Open the {ai.assistant.agentMode.title} below your message.',
          '{ai.assistant.agentMode.manual} shows you every change first; only the story records of chapters in an approved plan are written by themselves. {ai.assistant.agentMode.auto} writes changes to the novel without asking, but still asks before it deletes something or changes the story pitch, memories or skills.',
          'What you have allowed for good on a card stands in the same menu, with {ai.assistant.agentMode.askAgain} to take it back.',
        ],
      },
      {
        id: 'model-providers',
        title: 'Choose the model that answers',
        intro:
          'The AI assistant answers through a model provider of yours: an account with a provider, or a server on this computer.',
        steps: [
          'Press your name at the bottom of the sidebar and choose {nav.settings}, then {nav.aiAssistant}.',
          'Under {settings.models.textModels} press {settings.models.addTextModel} and fill in {settings.models.baseUrl}, {settings.models.apiKey} and {settings.models.model}.',
          'Press {settings.models.testConnection}. If something is wrong, the reason stands beside the button. Then press {common.save}.',
          'With several models, choose who answers with the button below your message. A conversation stays with its model until you choose another one there. For other jobs, choose under {settings.models.workloads}.',
        ],
        comparison: {
          title: 'Which model for what',
          intro: 'Providers change their models often, so go by the kind.',
          headings: ['Job', 'Strength', 'Weakness'],
          rows: [
            {
              name: '{settings.models.workload.daily_driver}',
              models: ['the best one that you can afford'],
              strength: 'keeps your voice, your rules and the plot in mind over long chapters.',
              tradeoff: 'it costs most, since it reads much for every answer.',
            },
            {
              name: '{settings.models.workload.easy}',
              models: ['anything small and fast', 'one on this computer'],
              strength: 'titles and summaries, quickly and for next to nothing.',
              tradeoff: 'its prose is flat, and it misses what is only hinted at.',
            },
            {
              name: '{settings.models.workload.complex}',
              models: ['one that thinks before it answers'],
              strength: 'plans, and contradictions across many chapters.',
              tradeoff: 'an answer can take minutes.',
            },
          ],
        },
        tips: 'A server without keys takes any word as its key. Keys are kept encrypted on this computer.',
      },
      {
        id: 'own-key',
        title: 'What your model provider reads, and how to get a key',
        intro:
          'With a key of your own, the assistant asks your provider directly, and what it reads goes there.',
        steps: [
          'To see who answers, look at the button below your message. {settings.models.workloads} in the settings says who does the other jobs.',
          'To stop using a provider, open it under {settings.models.textModels} and press {settings.models.delete}. Its key is deleted with it.',
        ],
        byok: {
          title: 'A key of your own',
          intro: 'A key is a password with which a provider knows whose account pays.',
          quickStartTitle: 'How to get one',
          quickStart: [
            {
              text: 'Open an account with a provider and create a key there, for example at',
              href: 'https://openrouter.ai/keys',
              linkLabel: 'OpenRouter',
            },
            { text: 'Copy the key at once: most providers show it only once.' },
            {
              text: 'Enter it under {settings.models.textModels}, with the address and the name of the model as your provider states them.',
            },
          ],
          exampleTitle: 'Example: a server on this computer',
          exampleIntro: 'It costs nothing, and nothing leaves the computer.',
          exampleRows: [
            {
              field: '{settings.models.type}',
              value: '{settings.models.type.custom}',
              note: 'for every server of your own',
            },
            {
              field: '{settings.models.baseUrl}',
              value: 'http://localhost:11434/v1',
              note: 'the server says its own',
            },
            { field: '{settings.models.apiKey}', value: 'any word', note: 'such a server asks for none' },
            {
              field: '{settings.models.model}',
              value: 'the name in the list of the server',
              note: 'letter for letter',
            },
          ],
          exampleNote: 'Press {settings.models.testConnection} before you save.',
          paramsTitle: 'What else can be set',
          paramsIntro: 'Most of it can stay as it is.',
          params: [
            {
              name: '{settings.models.contextWindow}',
              desc: 'how much the model reads at once. Too small a number makes it forget early, too large a one ends in refusals.',
            },
            { name: '{settings.models.maxTokens}', desc: 'leave it empty unless answers grow too long.' },
            {
              name: '{settings.models.apiMode}',
              desc: 'try the other one when the server doesn’t understand the request.',
            },
            { name: '{settings.models.supportVisual}', desc: 'only then are pictures sent to it.' },
          ],
          freeSourcesTitle: 'Models without a bill',
          freeSourcesIntro:
            'These programs run models on your own computer. It should have a good graphics card.',
          freeSources: [
            {
              name: 'Ollama',
              tag: 'free',
              desc: 'runs in the background.',
              linkLabel: 'ollama.com',
              href: 'https://ollama.com',
            },
            {
              name: 'LM Studio',
              tag: 'free',
              desc: 'has windows in which you choose models.',
              linkLabel: 'lmstudio.ai',
              href: 'https://lmstudio.ai',
            },
          ],
          privacyTitle: 'What is sent, and to whom',
          privacyNotice:
            'Your provider gets your messages with their files and pictures, and whatever the assistant reads for an answer: the overview and rules of the novel, chapters, assets, the story record, what it remembers of you. Nothing else of your novels is sent. Requests go from this computer straight to the address that you have entered, and the key goes nowhere else. How long a provider keeps what it gets, and whether it learns from it, its own terms say.',
        },
      },
      {
        id: 'novel-from-an-idea',
        title: 'Build a novel and its world with the assistant',
        intro:
          'From an idea, the assistant makes a novel with its characters, relationships, plotlines, volumes and chapters. You decide on each.',
        steps: [
          'Open {nav.aiAssistant} in the sidebar, begin a conversation and say what the novel is about.',
          'Read each card. Press {ai.assistant.approval.approve}, or {ai.assistant.approval.reject} and say what should be different.',
          'Below the answer, {ai.assistant.artifact.deliverables} lists what was made. The title opens the novel.',
          'Go on in the same conversation, or in one of the novel: ask for a villain, more chapters, writing rules, or the prose of a chapter.',
        ],
        tips: 'When it finds a new plotline in a chapter, you decide on the card: {assets.plotlines.proposals.acceptAsNew}, or add it to another. To have something kept in mind for good, say “remember”; the assistant keeps your own words.',
      },
      {
        id: 'assistant-chapters',
        title: 'Plan and write a chapter with the assistant',
        intro:
          'The assistant reads how the chapter before ended, proposes what happens next, and writes the chapter once you agree.',
        steps: [
          'Open your novel, then the AI assistant beside it, and say which chapter it should write. If it isn’t there yet, the assistant adds it.',
          'Read the plan. Press {ai.assistant.approval.approve}, or {ai.assistant.approval.reject} and say what should be different.',
          'Then it shows the text. Nothing stands in the chapter before you approve that, too.',
          'To take the text back, open its line in the conversation and press {ai.assistant.continuation.undoWrite}.',
          'Beside it, and on the card while the text waits for you, {ai.assistant.fork.entry} has the chapter written once or twice more, by other models, too. Compare them, and press {editor.rewrite.accept} for the one that you want. Undo brings back the one before. Versions can be written until you close the program or change the chapter.',
        ],
        tips: 'If you write in the chapter while the assistant waits, your words stay. It proposes its change anew only where you have changed the same passage, or where it would replace the whole text. What stood there before is also among the earlier versions of the chapter.',
      },
      {
        id: 'subagents',
        title: 'Have several chapters written at once',
        intro:
          'The assistant can hand over planned chapters to subagents, which write them side by side, while you write in another one. They can also look something up in your novel.',
        steps: [
          'Have the assistant plan the chapters, and press {ai.assistant.approval.approve}. Then say which of them it should have written at once.',
          'For each of them it asks whether a subagent may write that chapter. Once you agree, the text goes into the chapter without another question.',
          'Each subagent has a line in the conversation: press it to see what it does. {ai.assistant.composer.stop} ends it there.',
          'To take a chapter back, open its line there and press {ai.assistant.continuation.undoWrite}.',
        ],
        tips: 'A subagent that needs to know something asks the assistant, not you. When the assistant has answered you already, your next message brings the answer.',
      },
      {
        id: 'story-record',
        title: 'Keep the story record up to date',
        intro:
          'The assistant notes down what happens in a chapter: events, who knows what, and what each plotline owes the reader. Later chapters are written from it.',
        steps: [
          'Open the chapter and press {editor.storyRecord.never} above it. The request stands in the message field; send it.',
          'Read what would be noted down, and press {ai.assistant.approval.approve}. The chapter itself stays as it is.',
          'When you change the chapter afterwards, the button says so. Press it again.',
          'Ask the assistant what holds before any chapter: where somebody is, who knows of the letter, which promise is due.',
        ],
        tips: 'What you have corrected by hand stays. Before the assistant changes it, or takes anything back, it asks you in every mode.',
      },
    ],
  },
  {
    title: 'The program',
    sections: [
      {
        id: 'appearance',
        title: 'Appearance and language',
        intro: 'The program can be light or dark, and speaks six languages.',
        steps: [
          'Press your name at the bottom of the sidebar and choose {nav.settings}.',
          'Choose {settings.theme.light}, {settings.theme.dark} or {settings.theme.system} under {settings.theme}.',
          'Choose the {settings.language} under {settings.languageSection}.',
        ],
      },
      {
        id: 'tours',
        title: 'Have yourself shown around',
        intro: 'Tours point at what is on the screen, one thing after the other. Escape ends them.',
        steps: [
          'Open {settings.title} and start the {tour.settings.title}: five steps, from the shelf to the settings.',
          'The asset library and the page with the skills have tours of their own: press {tour.help.aria} at their top.',
          '{tour.aiQuality.title}, also in the {settings.title}, tells what the assistant reads before it writes.',
        ],
      },
      {
        id: 'shortcuts',
        title: 'Keyboard shortcuts',
        intro: 'Everything that has a key of its own stands in one list, and can be done from there.',
        steps: [
          'Press Ctrl+K (⌘K on a Mac). {command.palette.title} shows what you can do here, each with its key.',
          'Type a few letters of what you want and press Enter.',
        ],
        tips: 'Ctrl+I opens the AI assistant, Ctrl+N adds a chapter, Ctrl+F finds words in it. On a Mac it is ⌘ instead of Ctrl. To change a key, press it under {shortcuts.title} in the settings.',
      },
      {
        id: 'notifications',
        title: 'Notifications',
        intro:
          'The bell at the top left tells you when the assistant has finished, or waits for you, while you were elsewhere.',
        steps: [
          'Press the bell to see the latest ones. Press one to get to what it is about.',
          '{notifications.viewAll} leads to the whole list, where you can choose {notifications.readAll} or {notifications.clearAll}.',
        ],
      },
      {
        id: 'account',
        title: 'Sign in, sign out and change accounts',
        intro:
          'Your novels belong to your account and are kept on this computer. Without an account nothing is kept.',
        steps: [
          'Press {auth.login} at the bottom of the sidebar and finish in your browser.',
          'To sign out, press your name there and choose {auth.logout}. Your novels stay on this computer, and are back when you sign in again.',
          'To change accounts, sign out and sign in with the other one. Each has its own novels, conversations and settings.',
        ],
      },
      {
        id: 'backup',
        title: 'Make a backup',
        intro:
          'A backup is a copy of two folders. They hold all your novels, your settings and your accounts.',
        steps: [
          'Quit the program.',
          'Copy both folders to another disk. On Linux they are `~/.config/lark-spindle-dev` and `~/.local/share/lark-spindle-backend`, on a Mac `lark-spindle-dev` and `lark-spindle-backend` in `~/Library/Application Support`, on Windows `%APPDATA%\\lark-spindle-dev` and `%LOCALAPPDATA%\\lark-spindle-backend`.',
          'To get everything back, put both into the same places and sign in again.',
        ],
      },
      {
        id: 'this-computer',
        title: 'See what is kept on this computer, and clear it',
        intro:
          'The settings say how much space your novels take, and clear everything before the computer changes hands.',
        steps: [
          'Open {settings.tab.local} in the settings.',
          'Save first what you want to keep: turn on cloud sync, or export your novels. What was never synced cannot come back.',
          'Stop the assistant if it is at work, then press the button beside {settings.dataReset.title}.',
          'Type the words that are asked for and press {settings.dataReset.confirmAction}. The program clears all accounts and starts again by itself.',
        ],
        tips: 'To delete the account in the cloud, choose {settings.accountDeletion.title} on the tab {settings.tab.account}.',
      },
      {
        id: 'limits',
        title: 'What can’t be done: change the order of chapters, set italics, check the spelling, print',
        intro: 'Some things that other writing programs have are not there, and no setting turns them on.',
        stepsTitle: 'What is not there',
        steps: [
          'Chapters can be moved to another volume, but their order within one can’t be changed.',
          'Prose is plain text, without italics, bold type or pictures. Marks of Markdown stay in the text as they were typed, and an imported manuscript leaves its formatting behind.',
          'Find and replace work in one chapter at a time. The assistant can change a word in several.',
          'There is no spell check in chapters.',
          'Exported files have chapters, but no volumes.',
          'The program doesn’t print: export the novel, and print it from another program.',
        ],
      },
      {
        id: 'updates',
        title: 'Get a new version',
        intro:
          'An installed program looks for new versions by itself and downloads them. You decide when to install one.',
        steps: [
          'When a new version is ready, {updates.sidebarReady} stands above your name at the bottom of the sidebar. Press it: your text is saved, and the program restarts.',
          'While the assistant is at work, the program says so and leads you there. Stop the work, then press again.',
          'To choose for yourself, open {settings.tab.local} in the settings. There you find {updates.check}, {updates.skip} and {updates.automatic}.',
        ],
        tips: 'What each version has brought stands under {updates.releaseNotes}, also without a connection once you have read it.',
      },
      {
        id: 'cloud-sync',
        title: 'Keep writing on another computer',
        intro:
          'With cloud sync, your novels are kept in your account and on your other computers. Until you turn it on, they are on this computer alone.',
        steps: [
          'On the page {nav.home}, press {dashboard.cloudSyncNudge.enable} and wait until it says that it is on.',
          'On the other computer, sign in with the same account and press {dashboard.cloudSyncNudge.enable} there, too. Your novels appear on the shelf.',
          'To turn it off, switch off {settings.cloudSync} in the settings. Everything on this computer stays.',
        ],
        tips: 'You can write without a connection: the rest follows when there is one. What two computers write in one paragraph is kept, all of it. Conversations are not synced.',
      },
    ],
  },
]
