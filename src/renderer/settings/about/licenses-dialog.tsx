import { ChevronRight, ExternalLink, X } from 'lucide-react'
import { useRef, useState } from 'react'
import thirdPartyPackages from 'virtual:third-party-notices'
import { Button } from '#renderer/app/kit/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from '#renderer/app/kit/dialog.tsx'
import { IconButton } from '#renderer/app/kit/icon-button.tsx'
import { openInBrowser } from '#renderer/app/kit/open-in-browser.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { SettingsSearch } from '#renderer/settings/kit/settings-search.tsx'
import type { LicensePackage } from '#shared/app.ts'

export function OpenSourceLicensesDialog({ version, onClose }: { version?: string; onClose: () => void }) {
  const { t } = useTexts()
  const [search, setSearch] = useState('')
  const [expanded, setExpanded] = useState<LicensePackage>()
  const searchField = useRef<HTMLInputElement>(null)
  const query = search.trim().toLowerCase()
  const shown = thirdPartyPackages.filter(({ name, versions, license }) =>
    [name, versions, license].some((text) => text.toLowerCase().includes(query)),
  )

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent className="licenses-dialog" initialFocus={searchField}>
          <header>
            <div>
              <DialogTitle>{t('about.licenses.title')}</DialogTitle>
              <DialogDescription>
                {t('about.licenses.dialogDescription', { count: thirdPartyPackages.length })}
              </DialogDescription>
            </div>
            <IconButton aria-label={t('about.licenses.close')} onClick={onClose}>
              <X size={17} />
            </IconButton>
          </header>
          <SettingsSearch
            ref={searchField}
            label={t('about.licenses.searchPlaceholder')}
            value={search}
            onChange={setSearch}
          />
          <ul>
            <li>
              <div className="license-row">
                <b>Varelith</b>
                <small>{version}</small>
              </div>
            </li>
            {shown.map((entry) => (
              <li key={`${entry.name}::${entry.versions}::${entry.license}`}>
                <button
                  type="button"
                  className="license-row"
                  aria-expanded={entry === expanded}
                  onClick={() => setExpanded(entry === expanded ? undefined : entry)}
                >
                  <ChevronRight size={15} />
                  <span>{entry.name}</span>
                  <small>{entry.versions}</small>
                  <small>{entry.license}</small>
                </button>
                {entry === expanded && <LicenseDetail {...entry} />}
              </li>
            ))}
          </ul>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

function LicenseDetail({ name, versions, license, homepage }: LicensePackage) {
  const { t } = useTexts()
  const fields = [
    ['package', name],
    ['version', versions],
    ['license', license],
  ] as const
  return (
    <div className="license-detail">
      <dl>
        {fields.map(([field, value]) => (
          <div key={field}>
            <dt>{t(`about.licenses.${field}`)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {homepage && (
        <Button variant="secondary" size="sm" onClick={() => openInBrowser(homepage)}>
          Homepage
          <ExternalLink size={13} />
        </Button>
      )}
    </div>
  )
}
