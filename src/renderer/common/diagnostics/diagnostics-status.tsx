import { Activity } from 'lucide-react'
import { Button } from '#renderer/app/kit/button.tsx'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import './diagnostics.css'

interface DiagnosticsStatusProps {
  message: string
  status?: 'error'
  onRetry?: () => void
}

export function DiagnosticsStatus({ message, status, onRetry }: DiagnosticsStatusProps) {
  const { t } = useTexts()
  return (
    <div
      role={status ? 'alert' : 'status'}
      className={classNames('diagnostics-status', status && 'is-error')}
    >
      <Activity size={16} />
      <p>{message}</p>
      {onRetry && (
        <Button variant="outline" size="sm" onClick={() => onRetry()}>
          {t('diagnostics.retry')}
        </Button>
      )}
    </div>
  )
}
