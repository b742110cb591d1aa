import {
  type ChapterPlace,
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  hashChapterContent,
} from '../novel/index.ts'
import {
  createEmptyAccountDatabase,
  type Connection,
  type Env,
  runInTransaction,
  systemEnv,
} from '../runtime/index.ts'
// Deleting a chapter folds the story anew through the ports of the novel.
import './subsystem.ts'

/** Behind every chapter of this number. */
export const endOfNumber = (orderIndex: number): ChapterPlace => ({ orderIndex, createdAt: Infinity, id: '' })

/** A novel for tests of the story world: chapters with text, and assets that are made in one line. */
export class StoryOnPaper {
  readonly connection: Connection = createEmptyAccountDatabase()
  readonly projectId: string
  private time = 0
  /** A clock that never shows the same time twice, for what is ordered by it. */
  readonly env: Env = { ...systemEnv, now: () => ++this.time }

  constructor() {
    this.projectId = createProject(this.connection, { title: 'Tides' }).id
  }

  /** Adds a chapter at the end of the book; an empty text makes one that is only planned. */
  chapter(text = 'The tide came in.'): string {
    const { id } = createChapter(this.connection, { projectId: this.projectId })
    this.write(id, text)
    return id
  }

  write(chapterId: string, text: string): void {
    this.connection
      .prepare('UPDATE chapters SET plain_text = ?, text_hash = ?, word_count = ? WHERE id = ?')
      .run(text, hashChapterContent(text), text.split(/\s+/).filter(Boolean).length, chapterId)
  }

  deleteChapter(...ids: string[]): void {
    runInTransaction(this.connection, () => deleteChaptersInTransaction(this.connection, ids))
  }

  /** The id is the asset's name. */
  asset(name: string, type = 'character', projectId: string | null = this.projectId): string {
    this.connection
      .prepare(
        `INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES (?, ?, ?, ?, 0, 0)`,
      )
      .run(name, projectId, type, name)
    return name
  }

  /** What waits to be sent of one table, oldest first. */
  outbox(table: string): string[] {
    return this.connection
      .prepare('SELECT operation_type FROM sync_operations WHERE entity_table = ? ORDER BY rowid')
      .pluck()
      .all(table) as string[]
  }
}
