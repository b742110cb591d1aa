/**
 * Holds the English texts for skills, both for managing them and for using them in a novel, with a
 * text for each reason a change is refused. Two texts explain the same shortage of room but name
 * their values differently: budgetFull takes budgetChars, usedChars and candidateChars, while
 * budgetBlocked takes budget, used and need, so values for one do not fill the other. With 100
 * allowed, 80 taken and 30 needed, the sum of 110 is too much. The derivePrompt text is worded as
 * a request to the assistant and needs both name and slug.
 */
export const skills = {
  'settings.skills.sourceBuiltIn': 'Built-in skill',
  'settings.skills.sourceMarketplace': 'Marketplace skill',
  'settings.skills.sourceUser': 'My skill',
  'settings.skills.references.title': 'References',
  'settings.skills.references.viewHint': 'The assistant reads these only when it needs them.',
  'settings.skills.references.untitled': 'Untitled',
  'settings.skills.refused.nameReserved':
    '“{name}” is a command of the program itself. Please choose another name.',
  'settings.skills.refused.nameAlwaysOn':
    'A built-in skill that is always on has this name, so no other skill of that name can be switched on.',
  'settings.skills.refused.noTrigger':
    'Let the assistant decide when to use it, or let it start with a slash command.',
  'settings.skills.refused.budgetFull':
    'Too many skills are on: together their descriptions may have {budgetChars} characters. {usedChars} are taken, and this one needs {candidateChars}. Switch a skill off first, or write a shorter description.',
  'settings.skills.refused.catalogueFull':
    'There is no room for another skill ({count} of {cap}). Delete one first.',
  'settings.skills.refused.notOwn': 'Only for skills of your own can you choose where they apply.',
  'settings.skills.refused.marketplaceText': 'The text of a marketplace skill can’t be changed.',
  'settings.skills.refused.builtInText': 'The text of a built-in skill can’t be changed.',
  'settings.skills.refused.protected': 'This skill is always on and can’t be changed.',
  'settings.skills.refused.textChanged': 'This skill was changed elsewhere.',
  'novel.settings.skills.description':
    'What the assistant follows in this novel. Take on a style, and it writes that way.',
  'novel.settings.skills.loadFailed': 'Unable to read the skills. Please try again.',
  'novel.settings.skills.loading': 'Reading the skills…',
  'novel.settings.skills.groupProject': 'Used in this novel',
  'novel.settings.skills.groupAvailable': 'Can be used, too',
  'novel.settings.skills.groupGlobal': 'On in every novel',
  'novel.settings.skills.groupCommand': 'Started with a slash',
  'novel.settings.skills.styleTag': 'Style',
  'novel.settings.skills.toggleAria': 'Use “{name}” in this novel',
  'novel.settings.skills.globallyEnabled':
    'It is on in every novel, and is switched off on the page of skills.',
  'novel.settings.skills.builtinDisciplineHint': 'The assistant always follows it. It can’t be switched off.',
  'novel.settings.skills.unresolved': 'Not on this computer',
  'novel.settings.skills.unresolvedHint':
    'This novel uses a skill that isn’t on this computer. Switch it off to let it go.',
  'novel.settings.skills.truncated': 'Not told to the assistant',
  'novel.settings.skills.truncatedHint':
    'Too many skills are on, and the assistant isn’t told of this one. Switch another one off first.',
  'novel.settings.skills.commandCopy': 'Copy the command',
  'novel.settings.skills.bodyUnavailable': 'Its text isn’t on this computer.',
  'novel.settings.skills.bodyLoading': 'Reading…',
  'novel.settings.skills.bodyError': 'Unable to read this skill. Please try again.',
  'novel.settings.skills.notBindable': 'This skill can’t be used in this novel.',
  'novel.settings.skills.budgetBlocked':
    'There is no room: together the descriptions of skills may have {budget} characters. {used} are taken, and this one needs {need}. Switch another skill off first.',
  'novel.settings.skills.bindFailed': 'Unable to use this skill in the novel. Please try again.',
  'novel.settings.skills.unbindFailed': 'Unable to let go of this skill. Please try again.',
  'novel.settings.skills.derive': 'Make one of your own from it',
  'novel.settings.skills.derivePrompt': 'Write a style for this novel that begins with “{name}” ({slug}).',
  'novel.settings.skills.styleQuestion': 'Change to “{name}”?',
  'novel.settings.skills.styleFollowed': 'The novel now follows {names}.',
  'novel.settings.skills.quoted': '“{name}”',
  'novel.settings.skills.styleReplace': 'Change to it',
  'novel.settings.skills.styleAdd': 'Follow both',
}
