import { createLucideIcon } from 'lucide-react'

function crateIcon(name: string, contents: string) {
  return createLucideIcon(name, [
    [
      'path',
      { key: 'crate', d: 'M3.5 12.5h17l-1 6.6a1.5 1.5 0 0 1-1.5 1.3H6a1.5 1.5 0 0 1-1.5-1.3zM10 16.2h4' },
    ],
    ['path', { key: 'contents', d: contents }],
  ])
}

export const CrateIcon = crateIcon('crate', 'M7 12.5V5.5h3.6v7M13.2 12.5l-.5-6.6 3.5-.4.8 7')
export const CratePlusIcon = crateIcon('crate-plus', 'M12 2.5v7M8.5 6h7')
export const CrateMinusIcon = crateIcon('crate-minus', 'M8.5 7h7')
