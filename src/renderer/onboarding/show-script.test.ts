import { expect, it } from 'vitest'
import { showCues, takeDueCues, underlineWidths } from './show-script.ts'

it('schedules a pop ahead, the pencil on time, and after a skip only the last pop', () => {
  const waiting = [...showCues]
  const heardAt = (position: number) => takeDueCues(waiting, position).map(({ time }) => time)
  expect([1.8, 1.9, 1.95, 5.9, 6.01, 14, 15].map(heardAt)).toEqual([[], [2], [], [], [6], [14], []])
})

it('draws the underline line after line, and whole however late the frame comes', () => {
  const drawnAt = (time: number) => underlineWidths([100, 300, 40], time).map(Math.round)
  expect([5, 6.55, 60].map(drawnAt)).toEqual([
    [0, 0, 0],
    [100, 120, 0],
    [100, 300, 40],
  ])
})
