/** Resolves when the work has ended, even if it failed: for callers that need not tell anybody of the failure. */
export async function settled(work: () => unknown): Promise<void> {
  try {
    await work()
  } catch {
    // Either the caller that started the work gets its failure, or nothing can be done about it.
  }
}
