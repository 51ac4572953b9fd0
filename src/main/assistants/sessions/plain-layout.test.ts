import { expect, test } from 'vitest'
import { plainLayout } from './plain-layout.ts'

test.for([
  [
    'So:\n\n| Port | Depth |\n|:---|---:|\n| Brest | 6.1<br>m |\n| **a\\|b** | [deep](#b2) |\n\n---\nDone | here',
    'So:\n\n**Port · Depth**\n- Brest · 6.1 m\n- **a|b** · [deep](#b2)\n\n\nDone | here',
  ],
  ['a | b\n-|-\n1 | 2\nEnd', '**a · b**\n- 1 · 2\nEnd'],
  ['| | |\n|---|---|\n| x | y |', '- x · y'],
  ['| | a |\n|---|---|\n| x | |', '**– · a**\n- x · –'],
  ['> | a | b |\n> |---|---|\n> | x | y |\n>\n> End', '> **a · b**\n> - x · y\n>\n> End'],
  ['1. So:\n   | a |\n   |---|\n   | x |\n2. End', '1. So:\n   **a**\n   - x\n2. End'],
  [
    '![Map](https://a.example/b) and [so](https://a.example "So"), as `[so](a "So")`',
    '[Map](https://a.example/b) and [so](https://a.example), as `[so](a "So")`',
  ],
  ['```\n| a |\n|---|\n---\n```', null],
  ['- one\n- two | three\n\n-- and --- so', null],
])('%j is laid out as a message can show it', ([written = '', shown]) => {
  expect(plainLayout(written ?? '')).toBe(shown ?? written)
})
