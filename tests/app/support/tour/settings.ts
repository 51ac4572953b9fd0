import type { Guide, Sight, Sights } from './guide.ts'

export async function* assistants({ page, press, sight, glance }: Guide): Sights {
  await press('Assistants')
  yield sight('assistants', '.agent-card')
  await press('View {{name}} introduction')
  yield* glance('assistant', page.locator('.agent-detail'))
  await page.getByRole('tab').last().click()
  yield sight('review assistants', '.agent-card')
  await press('Open profile settings')
  yield* glance('profile')
}

export async function* settings({ page, dialog, named, text, press, sight, glance }: Guide): Sights {
  const lastGroup = page.locator('.settings-content .settings-group').last()
  async function open(section: string, shown: string): Promise<Sight> {
    await press(section)
    await page.mouse.move(900, 10)
    return sight(section, text(shown))
  }
  async function toEnd(section: string): Promise<Sight> {
    await lastGroup.evaluate((group) => group.scrollIntoView())
    return sight(`${section}, end`)
  }

  await press('Settings')
  yield open('General', 'Interface language')
  yield toEnd('General')
  await named('checkbox', 'Enable app lock').click()
  yield* glance('PIN dialog')

  yield open('Models & routing', 'Default model')
  yield toEnd('Models & routing')
  await page.locator('.provider-card.is-new').click()
  yield sight('provider presets', dialog)
  await dialog.getByRole('button', { name: /^OpenRouter/ }).click()
  await named('combobox', 'Model').click()
  yield* glance('model picker', page.locator('.model-picker'))
  yield* glance('provider form', named('button', 'Test'))

  yield open('Data sources', 'Credentials')
  yield open('Shortcuts', 'Message sending')
  yield open('Data management', 'Complete backup and migration')
  await press('Restore complete backup')
  yield* glance('restore dialog')
  yield toEnd('Data management')
  yield open('Assistant traces', 'Time range')
  await page.locator('.trace-run-header').first().click()
  await page
    .locator('.trace-run-header')
    .first()
    .evaluate((run) => run.scrollIntoView())
  yield sight('trace')
  await page.locator('.trace-filter button').first().click()
  yield* glance('calendar', page.locator('.trace-calendar'))

  yield open('About', 'Developer mode')
  await page.locator('button.settings-row').last().click()
  yield* glance('licenses')
  await press('Simulate available update')
  yield sight('update', named('button', 'Update now'))
  await press('Update now')
  yield sight('update, downloading', text('{{transferred}} / {{total}} · {{speed}}/s'))
  await press('Download in background')
  await press('Start onboarding')
  yield sight('onboarding', '.onboarding.at-peek')
  await press('Enter Varelith')
  yield sight('update, ready', named('button', 'Restart and update'))
  await press('Restart and update')
  yield* glance('updated', named('button', 'Start using'))
}
