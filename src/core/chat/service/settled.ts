/** Resolves when the work has ended, however it ended: for waits whose failure is somebody else's to tell. */
export async function settled(work: () => unknown): Promise<void> {
  try {
    await work()
  } catch {
    // Either the one who started the work has its failure, or nothing can be done about it.
  }
}
