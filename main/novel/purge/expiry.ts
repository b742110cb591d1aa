import { type Env, type LocalDatabase, systemEnv, warnErrorMetadata } from '../../runtime/index.ts'
import { noteNovelsInTrash } from '../projects/retention.ts'
import { purgeProject } from './purge-project.ts'

/** Deletes the novels for good whose time in the trash is over. One that cannot go now is tried again later. */
export async function purgeExpiredNovels(database: LocalDatabase, env: Env = systemEnv): Promise<void> {
  const novels = await database.writeTransaction((connection) => noteNovelsInTrash(connection, env))
  for (const { projectId, expiresAt } of novels) {
    if (expiresAt > env.now()) continue
    await purgeProject(database, projectId, { keepsUnsentWords: true }, env).catch((error: unknown) =>
      warnErrorMetadata('[recycle-bin] A novel stays longer in the trash', error, { ids: { projectId } }),
    )
  }
}
