import { classNames } from '#renderer/app/kit/class-names.ts'
import '#renderer/library/import/rabbit.css'
import './progress-bar.css'

export function LibraryImportProgressBar({ percent, label }: { percent: number; label: string }) {
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className="import-progress"
      style={{ '--import-progress': `${percent}%` }}
    >
      <span className="import-progress-track">
        <span
          className={classNames('import-rabbit', percent > 0 && 'is-walking', percent >= 100 && 'is-gone')}
        />
      </span>
      {percent}%
    </div>
  )
}
