interface GatewayModelCatalogPorts {
  getAccessToken(): string | null
  onAuthStateChanged(listener: () => void): () => void
  /** From the backend, or from the cache unless forced. */
  listGatewayModelCatalog(force: boolean): Promise<unknown>
  clearCachedGatewayModelCatalog(): void
}

/**
 * Keeps the list of models that the backend offers in step with who is signed in, and says when it may have
 * changed. Answers the way to stop.
 */
export function startGatewayModelSyncLifecycle(
  ports: GatewayModelCatalogPorts,
  onChanged: () => void = () => {},
): () => void {
  /** Only the latest refresh may report. */
  let revision = 0

  async function refresh(): Promise<void> {
    const own = ++revision
    if (!ports.getAccessToken()) {
      ports.clearCachedGatewayModelCatalog()
      onChanged()
      return
    }
    try {
      await ports.listGatewayModelCatalog(false)
    } catch {
      return
    }
    if (own === revision) onChanged()
  }

  const stopListening = ports.onAuthStateChanged(() => {
    // One author's models are never shown to the next.
    if (ports.getAccessToken()) ports.clearCachedGatewayModelCatalog()
    void refresh()
  })
  void refresh()
  return () => {
    revision += 1
    stopListening()
  }
}
