import { Check, CircleCheck, CircleX, Info, TriangleAlert } from 'lucide-react'
import type { IslandNotice, IslandShape } from '#renderer/app/state/notices-store.ts'
import { islandControls } from '#renderer/app/state/notices.ts'
import { clampNumber } from '#shared/clamp.ts'

const toneIcons = { success: CircleCheck, info: Info, warning: TriangleAlert, error: CircleX }

const percentage = (value: number) => Math.round(clampNumber(value, 0, 1, 0) * 100)

function ProgressRing({ size, value }: { size: number; value: number }) {
  const circle = { cx: size / 2, cy: size / 2, r: size / 2 - 2 }
  const circumference = 2 * Math.PI * circle.r
  return (
    <svg className="app-island-ring" width={size} height={size} aria-hidden>
      <circle {...circle} className="app-island-ring-track" />
      <circle
        {...circle}
        className="app-island-ring-arc"
        strokeDasharray={circumference}
        strokeDashoffset={circumference * (1 - percentage(value) / 100)}
      />
    </svg>
  )
}

function IslandIcon({ notice, size }: { notice: IslandNotice; size: number }) {
  if (notice.progress) return <ProgressRing size={size} value={notice.progress.value} />
  const Icon = toneIcons[notice.tone]
  return <Icon className={`app-island-icon is-${notice.tone}`} size={size} strokeWidth={1.8} />
}

export function IslandContent({ notice, shape }: { notice: IslandNotice; shape: IslandShape }) {
  const { title, description, progress, action, actionDone } = notice
  if (shape === 'compact') {
    return (
      <div className="app-island-compact">
        <IslandIcon notice={notice} size={16} />
        <span className="app-island-title">{title}</span>
        {progress?.label && <span className="app-island-label">{progress.label}</span>}
      </div>
    )
  }
  return (
    <div className="app-island-expanded">
      <IslandIcon notice={notice} size={22} />
      <div className="app-island-text">
        <p className="app-island-title">{title}</p>
        {description && (
          <p className="app-island-description" title={description}>
            {description}
          </p>
        )}
        {progress && (
          <div className="app-island-bar">
            <span style={{ width: `${percentage(progress.value)}%` }} />
          </div>
        )}
      </div>
      {action && (
        <button
          type="button"
          className="app-island-action"
          onClick={(event) => {
            event.stopPropagation()
            islandControls.runAction()
          }}
        >
          {actionDone && <Check size={14} />}
          {(actionDone && action.doneLabel) || action.label}
        </button>
      )}
    </div>
  )
}
