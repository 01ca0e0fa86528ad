/** The milliseconds that this process has computed for. Other programs make the work last longer, not cost more. */
export function cpuMs(work: () => void): number {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1_000
}
