// What accounts of two older versions hold, for the tests of the way from there.

import type { Rows } from './database-at.ts'

/** Three novels: outlined chapter by chapter, without an outline, and with a chapter outside its volumes. */
export const SEED_82: Rows = {
  devices: [{ id: 'device', name: 'This Device', platform: 'linux', last_seen_at: 1 }],
  projects: [
    { id: 'outlined', title: 'A' },
    { id: 'bare', title: 'B' },
    { id: 'mixed', title: 'C' },
  ],
  chapters: [
    { id: 'a1', project_id: 'outlined', title: '1', summary: 'old', plain_text: 'one two', word_count: 9 },
    { id: 'a2', project_id: 'outlined', title: '2', deleted_at: 5 },
    { id: 'b1', project_id: 'bare', title: '1' },
    { id: 'b2', project_id: 'bare', title: '2' },
    { id: 'c1', project_id: 'mixed', title: '1' },
    { id: 'c2', project_id: 'mixed', title: '2' },
  ],
  outline_nodes: [
    { id: 'va', project_id: 'outlined', node_type: 'volume', title: 'Volume', order_index: 0 },
    ...[
      {
        id: 'na1',
        project_id: 'outlined',
        parent_id: 'va',
        chapter_id: 'a1',
        summary: 'plan',
        estimated_word_count: 3000,
      },
      { id: 'nc1', project_id: 'mixed', parent_id: 'vc', chapter_id: 'c1', version: 4 },
      // Without a parent a node still plans its chapter, but gives it no volume.
      { id: 'nc2', project_id: 'mixed', chapter_id: 'c2', summary: 'loose' },
    ].map((node) => ({ node_type: 'chapter_node', title: 'Chapter', ...node })),
    { id: 'vc', project_id: 'mixed', node_type: 'volume', title: '第一卷', order_index: 7 },
  ],
  assets: [
    { id: 'hero', project_id: 'outlined', type: 'character', name: 'Hero', current_status: 'asleep' },
    { id: 'duel', project_id: 'outlined', type: 'event', name: 'Duel' },
  ],
  asset_event_details: [
    { asset_id: 'duel', summary: 'They fight', reveal_chapter_id: 'a1', era_id: 'spring' },
  ],
  asset_edges: [
    {
      id: 'edge',
      project_id: 'outlined',
      source_asset_id: 'hero',
      target_asset_id: 'duel',
      relation_type: 'fights',
    },
  ],
  plotlines: [{ id: 'line', project_id: 'outlined', name: 'Revenge' }],
  plotline_entries: [
    { id: 'setup', project_id: 'outlined', plotline_id: 'line', entry_kind: 'setup', summary: 'A knife' },
    { id: 'payer', project_id: 'outlined', plotline_id: 'line', entry_kind: 'payoff', summary: 'The knife' },
  ],
  plotline_entry_payoffs: [{ payer_entry_id: 'payer', setup_entry_id: 'setup', project_id: 'outlined' }],
  knowledge_propositions: [{ id: 'claim', project_id: 'outlined', statement: 'S', normalized_text: 's' }],
  character_knowledge_transitions: [
    {
      id: 'learns',
      project_id: 'outlined',
      character_asset_id: 'hero',
      proposition_id: 'claim',
      stance: 'believes',
    },
  ],
  sync_operations: [
    { id: 'queued-volume', entity_table: 'outline_nodes', entity_id: 'vc' },
    { id: 'queued-edge', entity_table: 'asset_edges', entity_id: 'edge' },
    { id: 'queued-novel', entity_table: 'projects', entity_id: 'bare' },
    { id: 'accepted', entity_table: 'projects', entity_id: 'mixed', synced_at: 3 },
  ].map((operation) => ({
    device_id: 'device',
    operation_type: 'create',
    next_version: 1,
    payload_json: '{}',
    ...operation,
  })),
  sync_remote_inbox: [
    { entity_type: 'plotline_entries', local_id: 'x', payload_json: '{}', version: 1, received_at: 1 },
    { entity_type: 'chapters', local_id: 'x', payload_json: '{}', version: 1, received_at: 1 },
  ],
  ai_assistant_sessions: [
    {
      id: 'talk',
      scope_type: 'project',
      project_id: 'outlined',
      title: 'Named',
      active_command: 'x',
      pinned_at: 2,
    },
  ],
  ai_assistant_context_lineages: [{ id: 'lineage', session_id: 'talk' }],
  ai_assistant_context_items: [{ lineage_id: 'lineage', position: 0, item_json: '{}' }],
  ai_assistant_runs: [
    {
      id: 'run',
      session_id: 'talk',
      turn_sequence: 1,
      status: 'completed',
      provider_id: 'text',
      model_id: 'm',
      context_lineage_id: 'lineage',
    },
  ],
  ai_assistant_run_events: [{ run_id: 'run', sequence: 1, event_type: 'delta', payload_json: '{}' }],
  ai_assistant_messages: [
    { id: 'message', session_id: 'talk', run_id: 'run', sequence: 1, role: 'user', status: 'completed' },
  ],
  ai_assistant_tool_calls: [
    {
      id: 'call',
      session_id: 'talk',
      run_id: 'run',
      tool_name: 't',
      arguments_json: '{}',
      status: 'completed',
    },
  ],
  user_settings: [
    { key: 'key-image', value_json: '"a"' },
    { key: 'key-text', value_json: '"b"' },
    { key: 'rankings_cache_list:all', value_json: '[]' },
  ],
  ai_providers: [
    { id: 'image', name: 'I', type: 'custom', supports_image_generation: 1, api_key_ref: 'key-image' },
    { id: 'text', name: 'T', type: 'custom', api_key_ref: 'key-text' },
  ],
  agent_skills: [
    { id: 'dialogue-craft', source: 'built_in' },
    { id: 'project-advisor', source: 'user' },
  ].map((skill) => ({ name: skill.id, description: '', body_markdown: '', target_agents: '', ...skill })),
  agent_skill_references: [
    { id: 'reference', skill_id: 'dialogue-craft', name: 'r', description: '', body_markdown: '' },
  ],
  consistency_scans: [{ chapter_id: 'a1', chapter_content_hash: 'h', scanned_at: 1 }],
}

/** What an account holds after some months of templates, research and delegated work. */
export const SEED_176: Rows = {
  projects: [{ id: 'novel', title: 'Novel' }],
  chapters: [
    { id: 'thai', project_id: 'novel', title: '1', plain_text: 'สวัสดีครับ 你好 world', word_count: 1 },
    { id: 'counted', project_id: 'novel', title: '2', plain_text: 'two words', word_count: 2 },
    { id: 'empty', project_id: 'novel', title: '3', plain_text: null, word_count: 8, deleted_at: 4 },
  ],
  ai_assistant_sessions: [{ id: 'talk', scope_type: 'global', title: 'Talk' }],
  ai_assistant_runs: [
    {
      id: 'run',
      turn_context_json: JSON.stringify({
        references: [
          { type: 'template', templateId: 't', revision: 2 },
          'plain "text"',
          { type: 'chapter', chapterId: 'thai', revision: 5 },
          null,
          { type: 'blueprint', revision: 1 },
        ],
        kept: true,
      }),
    },
    { id: 'run-broken', turn_context_json: '{not json' },
    { id: 'run-without', turn_context_json: '{"references": {"revision": 1}}' },
  ].map((run, index) => ({
    session_id: 'talk',
    turn_sequence: index,
    status: 'completed',
    provider_id: 'p',
    model_id: 'm',
    ...run,
  })),
  ai_assistant_messages: [
    { id: 'message', session_id: 'talk', sequence: 1, role: 'user', status: 'completed' },
  ],
  ai_assistant_message_parts: [
    {
      id: 'composer',
      kind: 'display',
      payload_json: JSON.stringify({
        type: 'data-composer-segments',
        segments: [
          { kind: 'text', text: 'Use ' },
          { kind: 'tag', ref: { type: 'template', id: 't', revision: 3 } },
          { kind: 'tag', ref: { type: 'asset', id: 'a', revision: 3 } },
        ],
      }),
    },
    { id: 'other', kind: 'display', payload_json: '{"type": "chart", "segments": [{"kind": "tag"}]}' },
  ].map((part, ordinal) => ({ session_id: 'talk', message_id: 'message', ordinal, ...part })),
  templates: [
    { id: 't', current_revision: 2, derived_from_json: '{"id":"s","revision":4}' },
    { id: 'lost', current_revision: 9 },
  ].map((template) => ({
    creation_intent_id: template.id,
    creation_hash: 'h',
    origin: 'manual',
    ...template,
  })),
  template_revisions: [1, 2].map((revision) => ({
    template_id: 't',
    revision,
    schema_version: 1,
    title: `Title ${revision}`,
    sections_json: `["${revision}"]`,
    section_count: 1,
    content_hash: `hash ${revision}`,
    structure_json: '{}',
    actor: 'author',
  })),
  report_template_links: [
    { report_revision_id: 'report', template_id: 't', template_revision: 1, created_at: 200 },
    { report_revision_id: 'report', template_id: 't', template_revision: 2, created_at: 100 },
  ],
  template_applications: [
    {
      id: 'applied',
      session_id: 'talk',
      trigger_message_id: 'message',
      template_id: 't',
      template_revision: 2,
      mode: 'new_novel',
      snapshot_json: '{"revision":2,"title":"T","derivedFrom":{"id":"s","revision":4}}',
      plan_input_json: '{"adaptedTemplate":{"title":"Adapted"},"wish":"short"}',
    },
  ],
  deconstruction_tasks: ['structured', 'markdown', 'nothing', 'list', 'unreadable'].map(
    (id, queue_order) => ({
      id,
      create_intent_id: id,
      request_hash: 'h',
      config_json: '{}',
      config_hash: 'h',
      status: 'completed',
      phase: 'report',
      queue_order,
    }),
  ),
  research_reports: [
    {
      id: 'report',
      task_id: 'structured',
      title: 'Report',
      book_title: 'Book',
      book_author: 'Author',
      language: 'zh-CN',
      snapshot_json: '{"version":3}',
      request_hash: 'h',
    },
  ],
  research_analysis_drafts: [
    {
      task_id: 'structured',
      analysis_json: JSON.stringify({
        positioning: 'Known.',
        thesis: {
          judgment: { basis: 'observation', text: 'It grips.' },
          explanation: { basis: 'inference', text: 'By debt.' },
        },
        takeaways: [{ basis: 'transfer', text: 'Owe early.' }],
        uncertainties: [],
      }),
    },
    { task_id: 'markdown', analysis_json: '{ "plot":  "As written" }' },
    { task_id: 'nothing', analysis_json: 'null' },
    { task_id: 'list', analysis_json: '["thesis"]' },
    { task_id: 'unreadable', analysis_json: '{"thesis":"a note of my own","takeaways":null}' },
  ].map((draft) => ({ session_id: 'talk', title: 'Draft', revision: 1, ...draft })),
}
