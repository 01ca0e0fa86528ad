/** Runs a step of an observer. What fails there is lost: no observer may disturb what it observes. */
export function attempt(step: () => void): void {
  try {
    step()
  } catch {}
}
