import { execFileSync } from 'node:child_process'

/**
 * Measures the memory of a process itself, and of all its child processes together. Without a `pid`, as for a process that
 * couldn't be started, both are 0.
 */
export const measureProcessMemory = (pid: number | undefined) => {
  const processes = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,rss='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s+/).map(Number))
  const sum = (column: 0 | 1) => processes.reduce((all, process) => process[column] === pid ? all + (process[2] ?? 0) / 1024 : all, 0)
  return { ownMegabytes: sum(0), childMegabytes: sum(1) }
}
