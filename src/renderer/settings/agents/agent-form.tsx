import { Check, Eye, EyeOff } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { AvatarImage } from '#renderer/app/kit/avatar.tsx'
import { Button } from '#renderer/app/kit/button.tsx'
import { Field } from '#renderer/app/kit/field.tsx'
import { localizedPersonalityForAgent, personalitiesForKind } from '#renderer/app/state/agents/personas.ts'
import { annotationColors } from '#renderer/app/state/options.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { annotationDensities, type Agent } from '#shared/agents/agents.ts'
import '#renderer/settings/kit/settings-kit.css'
import './agent-form.css'

interface AgentFormProps {
  draft: Partial<Agent>
  error: string
  onChange: (draft: Partial<Agent>) => void
}

/** An agent's persona, and the settings that can be changed. Reports edits, but saves nothing. */
export function AgentForm({ draft, error, onChange }: AgentFormProps) {
  const { t } = useTexts()
  const {
    kind = 'annotation',
    annotationDensity: density = 'medium',
    presetId,
    soul = '',
    enabled = false,
  } = draft
  const persona = localizedPersonalityForAgent({ presetId, soul }) ?? personalitiesForKind(kind)[0]
  const chooseDensity = (annotationDensity: Agent['annotationDensity']) =>
    onChange({ ...draft, annotationDensity })

  return (
    <div className="agent-form">
      <section className="settings-card is-padded">
        <header>
          <AvatarImage value={draft.avatar} fallback={Array.from(draft.nickname ?? '')[0] ?? 'AI'} />
          <div>
            <small>{t(`settings.agents.kindLabels.${kind}`)}</small>
            <h3>{persona?.roleTitle ?? draft.nickname}</h3>
          </div>
        </header>
        <p>{persona?.introduction ?? t('settings.agents.form.choosePreset')}</p>
        {persona && (
          <dl>
            <dt>{t('settings.agents.form.portraitPrompt')}</dt>
            <dd>{persona.portraitPrompt}</dd>
            <dt>{t('settings.agents.form.scene')}</dt>
            <dd>{persona.sceneDescription}</dd>
          </dl>
        )}
      </section>
      <Field
        id="agent-enabled"
        label={t('settings.agents.form.enabled')}
        description={t('settings.agents.form.enabledDescription')}
      >
        <Button
          id="agent-enabled"
          variant="secondary"
          aria-pressed={enabled}
          onClick={() => onChange({ ...draft, enabled: !enabled })}
        >
          {enabled ? <Eye size={16} /> : <EyeOff size={16} />}
          {t(enabled ? 'settings.agents.form.enabledOn' : 'settings.agents.form.enabledOff')}
        </Button>
      </Field>
      <Field
        id="agent-color"
        label={t(`settings.agents.form.${kind}Color`)}
        description={t('settings.agents.form.colorDescription')}
      >
        <ColorPicker
          colors={annotationColors}
          value={draft.annotationColor || annotationColors[1]}
          onChange={(annotationColor) => onChange({ ...draft, annotationColor })}
        />
      </Field>
      {kind === 'annotation' && (
        <Field
          id="agent-annotation-density"
          label={t('settings.agents.form.density')}
          description={t('settings.agents.form.densityDescription')}
        >
          <div
            role="radiogroup"
            aria-labelledby="agent-annotation-density-label"
            aria-describedby="agent-annotation-density-description"
            onKeyDown={(event) => moveOptionSelection(event, annotationDensities, density, chooseDensity)}
          >
            {annotationDensities.map((value) => (
              <button
                key={value}
                type="button"
                role="radio"
                aria-checked={value === density}
                tabIndex={value === density ? 0 : -1}
                onClick={() => chooseDensity(value)}
              >
                <b>{t(`settings.agents.density.${value}.label`)}</b>
                <small>{t(`settings.agents.density.${value}.description`)}</small>
              </button>
            ))}
          </div>
        </Field>
      )}
      {error && <p className="settings-error">{error}</p>}
    </div>
  )
}

function ColorPicker(props: { colors: readonly string[]; value: string; onChange: (color: string) => void }) {
  const { t } = useTexts()
  return (
    <div className="agent-colors">
      {props.colors.map((color) => (
        <button
          key={color}
          type="button"
          style={{ background: color }}
          aria-label={t('settings.profile.chooseColor', { color })}
          aria-pressed={color === props.value}
          onClick={() => props.onChange(color)}
        >
          {color === props.value && <Check size={14} />}
        </button>
      ))}
    </div>
  )
}

function moveOptionSelection<Value>(
  event: KeyboardEvent<HTMLElement>,
  values: readonly Value[],
  current: Value,
  choose: (value: Value) => void,
) {
  const lastIndex = values.length - 1
  const currentIndex = Math.max(0, values.indexOf(current))
  const next = currentIndex === lastIndex ? 0 : currentIndex + 1
  const previous = currentIndex === 0 ? lastIndex : currentIndex - 1
  const index = {
    Home: 0,
    End: lastIndex,
    ArrowDown: next,
    ArrowRight: next,
    ArrowUp: previous,
    ArrowLeft: previous,
  }[event.key]
  if (index === undefined) return
  const value = values[index]
  if (value === undefined) return
  event.preventDefault()
  choose(value)
  event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')[index]?.focus()
}
