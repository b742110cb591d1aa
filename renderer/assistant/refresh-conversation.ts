/** Shows what calls tell now, if that has changed after their run had ended. What can't be read stays as it is. */
export async function refreshConversation(sessionId: string): Promise<void> {
  const { agentRunRegistry } = await import('./runs/index.ts')
  await agentRunRegistry.refresh(sessionId).catch(() => {})
}
