import { expect, test } from 'vitest'
import { createProject } from './novel/index.ts'
import { getAgentSkillById, listAgentSkills, skillsSubsystem } from './skills/index.ts'
// Whoever has a tool registers it.
import './subsystems.ts'
import { ScriptedConversation } from './tools/scripted-conversation.ts'

const TOOL = /`([a-z]+(?:_[a-z]+)+)`/g

test.each(['writing', 'general'] as const)(
  'shipped skills name no tool that the %s assistant lacks',
  async (agent) => {
    const talk = await ScriptedConversation.start(async (database) => {
      const projectId = await database.writeTransaction((db) => {
        skillsSubsystem.seedBundledAgentSkills!(db)
        return createProject(db, { title: 'Tides' }).id
      })
      return agent === 'writing' ? { scopeType: 'project', projectId } : { scopeType: 'global' }
    })
    await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
    if (agent === 'general') {
      const [listed] = await talk.call([{ name: 'list_skills', args: { category: 'style' } }])
      const [{ name: style } = { name: '' }] = (listed as { items: { name: string }[] }).items
      const novel = { title: 'Ebb', genre: 'Mystery', style }
      expect((await talk.call([{ name: 'create_project', args: novel }]))[0]).toMatchObject({ saved: true })
    }
    // Skills also name what the tools of a group can do, which stands in their definitions.
    const toolNames = ['write_deconstruction_report', 'manage_template']
    if (agent === 'general') await talk.call([{ name: 'load_tools', args: { toolNames } }])
    await talk.send('Hello', { text: ['Hi.'] })
    await talk.settled()
    // Those that are loaded when they are needed stand in the description of the tool that does so.
    const offered = JSON.stringify(talk.server.requests.at(-1)!.body.tools)
    const lacking = talk.database.read((db) =>
      listAgentSkills(db)
        // Whoever has made a novel also writes it.
        .filter(({ targetAgents }) => agent === 'general' || targetAgents.includes(agent))
        .flatMap(({ id, name }) =>
          (['zh-CN', 'en-US'] as const).flatMap((locale) => {
            const { bodyMarkdown, references } = getAgentSkillById(db, id, locale)!
            const text = [bodyMarkdown, ...references.map((one) => one.bodyMarkdown)].join('\n')
            const named = [...text.matchAll(TOOL)].map(([, tool]) => tool!)
            return named.filter((tool) => !offered.includes(tool)).map((tool) => `${name} ${locale}: ${tool}`)
          }),
        ),
    )
    await talk.end()
    expect(lacking).toEqual([])
  },
)
