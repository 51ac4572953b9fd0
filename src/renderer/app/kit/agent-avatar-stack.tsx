import { useState, type MouseEvent } from 'react'
import type { AgentPublicIdentity } from '#shared/agents/agents.ts'
import { AvatarBadge } from './avatar.tsx'
import { classNames } from './class-names.ts'
import { ReaderTooltip } from './tooltip.tsx'
import './agent-avatar-stack.css'

type StackAgent = Pick<AgentPublicIdentity, 'id' | 'nickname' | 'avatar' | 'annotationColor'>

type AgentAvatarStackProps<Agent> = {
  agents: readonly Agent[]
  activeAgentIds?: Iterable<string>
  ariaLabel: string
  className?: string
  itemClassName?: string
  revealLabelOnDoubleClick?: boolean
  onAgentClick?: (agent: Agent) => void
}

const itemsOf = (row: HTMLElement) => [
  ...row.querySelectorAll<HTMLElement>('.reader-agent-avatar-stack-item'),
]

function moveItem({ style }: HTMLElement, curve: string, shift: string, scale: number) {
  style.transitionTimingFunction = curve
  style.setProperty('--avatar-shift', `${shift}px`)
  style.setProperty('--avatar-scale-active', String(scale))
}

/** Raises the item at index `nearest` the most. The further away an item is, the less it is raised. */
function raiseAround(row: HTMLElement, nearest: number) {
  const root = getComputedStyle(document.documentElement)
  const parameter = (name: string, fallback: number) => {
    const value = Number.parseFloat(root.getPropertyValue(name))
    return Number.isFinite(value) ? value : fallback
  }
  const height = parameter('--avatar-lift', -4)
  const falloff = parameter('--avatar-falloff', 0.45)
  const nearestScale = parameter('--avatar-scale', 1.05)
  const curve = root.getPropertyValue('--avatar-ease-in') || 'cubic-bezier(0.22, 1, 0.36, 1)'

  itemsOf(row).forEach((item, index) => {
    const distance = Math.abs(index - nearest)
    const shift = (height * falloff ** distance).toFixed(3)
    moveItem(item, curve, shift, distance === 0 ? nearestScale : 1)
  })
}

function lowerAll(row: HTMLElement) {
  const root = getComputedStyle(document.documentElement)
  const curve = root.getPropertyValue('--avatar-ease-out') || 'cubic-bezier(0.34, 3.85, 0.64, 1)'
  for (const item of itemsOf(row)) moveItem(item, curve, '0', 1)
}

function followPointer({ currentTarget: row, clientX }: MouseEvent<HTMLElement>) {
  const distances = itemsOf(row).map((item) => {
    const { left, width } = item.getBoundingClientRect()
    return Math.abs(left + width / 2 - clientX)
  })
  raiseAround(row, distances.indexOf(Math.min(...distances)))
}

export function AgentAvatarStack<Agent extends StackAgent>({
  agents,
  activeAgentIds,
  ariaLabel,
  className,
  itemClassName,
  revealLabelOnDoubleClick = true,
  onAgentClick,
}: AgentAvatarStackProps<Agent>) {
  const [revealedId, setRevealedId] = useState<string | null>(null)
  if (agents.length === 0) return null
  const activeIds = new Set(activeAgentIds)

  function toggleLabel(event: MouseEvent, id: string) {
    if (!revealLabelOnDoubleClick) return
    event.preventDefault()
    event.stopPropagation()
    setRevealedId(id === revealedId ? null : id)
  }

  function renderAvatar(agent: Agent) {
    const isActive = activeIds.has(agent.id)
    const isRevealed = revealLabelOnDoubleClick && agent.id === revealedId
    const props = {
      className: classNames(
        'reader-agent-avatar-stack-item',
        isActive && 'is-active',
        isRevealed && 'is-revealed',
        itemClassName,
      ),
      style: { '--reader-avatar-color': agent.annotationColor },
      onDoubleClick: (event: MouseEvent) => toggleLabel(event, agent.id),
    }
    const content = (
      <>
        <AvatarBadge avatar={agent.avatar} fallback={Array.from(agent.nickname)[0]} />
        {isRevealed && <span className="reader-agent-avatar-stack-label">{agent.nickname}</span>}
      </>
    )
    if (!onAgentClick) return <span {...props}>{content}</span>
    return (
      <button
        type="button"
        aria-label={`@${agent.nickname}`}
        aria-pressed={activeAgentIds && isActive}
        onClick={() => onAgentClick(agent)}
        {...props}
      >
        {content}
      </button>
    )
  }

  return (
    <span
      role="group"
      aria-label={ariaLabel}
      className={classNames('reader-agent-avatar-stack', className)}
      onPointerMove={followPointer}
      onPointerLeave={({ currentTarget }) => lowerAll(currentTarget)}
      onFocus={({ currentTarget, target }) =>
        raiseAround(currentTarget, itemsOf(currentTarget).indexOf(target))
      }
      onBlur={({ currentTarget }) => lowerAll(currentTarget)}
    >
      {agents.map((agent) => (
        <ReaderTooltip key={agent.id} content={agent.nickname}>
          {renderAvatar(agent)}
        </ReaderTooltip>
      ))}
    </span>
  )
}
