import { execFileSync } from 'node:child_process'

export const measureProcessMemory = (pid = 0) => {
  const processes = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,rss='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s+/).map(Number))
  const sum = (column: 0 | 1) => processes.reduce((all, process) => process[column] === pid ? all + (process[2] ?? 0) / 1024 : all, 0)
  return { ownMegabytes: sum(0), childMegabytes: sum(1) }
}
