import { useQuery } from '@tanstack/react-query'
import {
  Archive,
  ArchiveRestore,
  Database,
  DatabaseBackup,
  Download,
  FileText,
  FolderOpen,
  HardDrive,
  Info,
  LoaderCircle,
  Trash2,
  type LucideIcon,
} from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { dataPathKinds, type DataPathKind } from '#ipc/data.ts'
import { Button } from '#renderer/app/kit/button.tsx'
import { CopyIconButton } from '#renderer/app/kit/copy-icon-button.tsx'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { ReaderTooltip } from '#renderer/app/kit/tooltip.tsx'
import { dataManagementErrorMessage } from '#renderer/app/state/data-errors.ts'
import { useDesktopStore } from '#renderer/app/state/desktop/desktop-store-context.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsConfirmDialog } from '#renderer/common/confirm-dialog.tsx'
import { AutoSaveStatus } from '#renderer/settings/kit/auto-save-status.tsx'
import {
  SettingsGroup,
  SettingsPage,
  SettingsRow,
  SettingsSegmented,
} from '#renderer/settings/kit/settings-kit.tsx'
import { useSaveStatus } from '#renderer/settings/kit/use-save-status.ts'
import { runDataAction, type DataAction } from './data-actions.ts'
import './data-settings.css'

const logRetentionOptions = [90, 30, 15] as const
type RetentionDays = (typeof logRetentionOptions)[number]

const confirmations = {
  'clear-log': { question: 'clearLogConfirm', confirm: 'clearLogConfirm' },
  'restore-full': { question: 'fullRestoreConfirm', confirm: 'restoreDatabaseConfirm' },
  'restore-db': { question: 'restoreDatabaseConfirm', confirm: 'restoreDatabaseConfirm' },
} as const

const pathIcons = { dataDir: HardDrive, logFile: FileText, databaseFile: Database }

export function DataManagementSettings() {
  const { t } = useTexts()
  const { retentionDays, applyStore, receiveRestoredStore } = useDesktopStore(
    ({ store, applyStore, receiveRestoredStore }) => ({
      retentionDays: store?.settings.logRetentionDays ?? logRetentionOptions[0],
      applyStore,
      receiveRestoredStore,
    }),
  )
  const paths = useQuery({ queryKey: ['data', 'paths'], queryFn: () => getDesktopApi().data.getPaths() })
  const retention = useSaveStatus({ errorMessage: dataManagementErrorMessage })
  const [chosenDays, setChosenDays] = useState<RetentionDays>(logRetentionOptions[0])
  const [busyAction, setBusyAction] = useState<DataAction>()
  const [confirmAction, setConfirmAction] = useState<keyof typeof confirmations>()
  const [status, setStatus] = useState('')
  const isBusy = busyAction !== undefined || retention.saveState === 'saving'

  async function run(action: DataAction) {
    setConfirmAction(undefined)
    setStatus('')
    setBusyAction(action)
    await runDataAction(action, receiveRestoredStore)
    setBusyAction(undefined)
  }

  function openPath(kind: DataPathKind) {
    setStatus('')
    getDesktopApi()
      .data.openPath(kind)
      .catch((error: unknown) => setStatus(dataManagementErrorMessage(error)))
  }

  function saveLogRetention(days: RetentionDays) {
    setChosenDays(days)
    setStatus('')
    void retention.run(
      async () => applyStore(await getDesktopApi().store.saveSettings({ logRetentionDays: days })),
      {
        onSaved: () => setStatus(t('settings.data.retentionSavedDays', { count: days })),
        onError: (_error, message) => setStatus(message),
      },
    )
  }

  const button = (action: DataAction) => ({
    busy: busyAction === action,
    disabled: isBusy,
    onClick: () =>
      action === 'backup-full' || action === 'backup-db' ? void run(action) : setConfirmAction(action),
  })

  return (
    <SettingsPage
      trail={[t('settings.data.trailRoot'), t('settings.data.trailPage')]}
      description={t('settings.data.description')}
    >
      <SettingsGroup padded label={t('settings.data.fullBackupGroup')}>
        <Note>{t('settings.data.fullBackupNote')}</Note>
        <div className="data-settings-actions">
          <ActionButton icon={Archive} {...button('backup-full')}>
            {t(busyAction === 'backup-full' ? 'settings.data.fullBackupBusy' : 'settings.data.fullBackup')}
          </ActionButton>
          <ActionButton icon={ArchiveRestore} variant="secondary" {...button('restore-full')}>
            {t(busyAction === 'restore-full' ? 'settings.data.fullRestoreBusy' : 'settings.data.fullRestore')}
          </ActionButton>
        </div>
      </SettingsGroup>

      <SettingsGroup label={t('settings.data.localGroup')}>
        {dataPathKinds.map((kind) => (
          <DataPathRow key={kind} kind={kind} path={paths.data?.[kind]} onOpen={() => openPath(kind)} />
        ))}
      </SettingsGroup>

      <SettingsGroup
        padded
        label={t('settings.data.retentionGroup')}
        aside={
          <AutoSaveStatus
            state={retention.saveState}
            error={retention.saveError}
            onRetry={() => saveLogRetention(chosenDays)}
          />
        }
      >
        <SettingsSegmented
          block
          ariaLabel={t('settings.data.retentionAria')}
          value={retentionDays}
          options={logRetentionOptions.map((count) => ({
            value: count,
            label: t('settings.data.retentionDays', { count }),
            disabled: isBusy,
          }))}
          onChange={saveLogRetention}
        />
        <div className="data-settings-actions">
          <ActionButton icon={Trash2} variant="secondary" className="is-danger" {...button('clear-log')}>
            {t('settings.data.clearLog')}
          </ActionButton>
        </div>
      </SettingsGroup>

      <SettingsGroup padded label={t('settings.data.databaseGroup')}>
        <Note>{t('settings.data.backupNote')}</Note>
        <div className="data-settings-actions">
          <ActionButton icon={Download} {...button('backup-db')}>
            {t('settings.data.backupDatabase')}
          </ActionButton>
          <ActionButton icon={DatabaseBackup} variant="secondary" {...button('restore-db')}>
            {t('settings.data.restoreDatabase')}
          </ActionButton>
        </div>
      </SettingsGroup>

      <p className="data-settings-status" role="status">
        {status || (paths.error && dataManagementErrorMessage(paths.error))}
      </p>

      {confirmAction && (
        <SettingsConfirmDialog
          open
          title={t(`settings.data.${confirmations[confirmAction].question}Title`)}
          description={t(`settings.data.${confirmations[confirmAction].question}Description`)}
          confirmLabel={t(`settings.data.${confirmations[confirmAction].confirm}`)}
          onCancel={() => setConfirmAction(undefined)}
          onConfirm={() => void run(confirmAction)}
        />
      )}
    </SettingsPage>
  )
}

function Note({ children }: { children: string }) {
  return (
    <p className="data-settings-note">
      <Info size={15} aria-hidden />
      {children}
    </p>
  )
}

function ActionButton({
  icon,
  busy,
  children,
  ...button
}: ComponentProps<typeof Button> & { icon: LucideIcon; busy: boolean }) {
  const Icon = busy ? LoaderCircle : icon
  return (
    <Button aria-busy={busy} {...button}>
      <Icon size={15} aria-hidden />
      {children}
    </Button>
  )
}

function DataPathRow({ kind, path, onOpen }: { kind: DataPathKind; path?: string; onOpen: () => void }) {
  const { t } = useTexts()
  const Icon = pathIcons[kind]
  const label = t(`settings.data.${kind}`)
  const openLabel = t('settings.data.openPath', { label })
  return (
    <SettingsRow
      leading={<Icon />}
      title={label}
      description={<code className="data-settings-path">{path ?? t('settings.data.loading')}</code>}
    >
      {path && <CopyIconButton label={t('settings.data.copyPath', { label })} value={path} />}
      <ReaderTooltip content={openLabel}>
        <IconButton aria-label={openLabel} disabled={!path} onClick={onOpen}>
          <FolderOpen size={15} />
        </IconButton>
      </ReaderTooltip>
    </SettingsRow>
  )
}
