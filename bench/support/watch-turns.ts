import type { LongestTurn } from './longest-turn.ts'

function readClocks(): LongestTurn {
  const { user, system } = process.threadCpuUsage()
  return { ms: performance.now(), processorMs: (user + system) / 1000 }
}

let longest: LongestTurn = { ms: 0, processorMs: 0 }
let last = readClocks()

function endTurn(): void {
  const now = readClocks()
  longest.ms = Math.max(longest.ms, now.ms - last.ms)
  longest.processorMs = Math.max(longest.processorMs, now.processorMs - last.processorMs)
  last = now
}

setInterval(endTurn, 1).unref()
process.on('SIGUSR2', () => {
  endTurn()
  process.send?.(longest)
  longest = { ms: 0, processorMs: 0 }
})
