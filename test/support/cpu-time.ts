/**
 * The milliseconds for which this process has worked on it: however busy the machine is, others don't
 * count. For work whose time must not grow with the square of its input.
 */
export function cpuTimeOf(work: () => void): number {
  const before = process.cpuUsage();
  work();
  return process.cpuUsage(before).user / 1000;
}
