import type { Guide, TourScreen, TourScreens } from './guide.ts'

export async function* assistants({ page, press, screen, overlay }: Guide): TourScreens {
  await press('Assistants')
  yield screen('assistants', '.agent-card')
  await press('View {{name}} introduction')
  yield* overlay('assistant', page.locator('.agent-detail'))
  await page.getByRole('tab').last().click()
  yield screen('review assistants', '.agent-card')
  await press('Open profile settings')
  yield* overlay('profile')
}

export async function* settings({ page, dialog, named, text, press, screen, overlay }: Guide): TourScreens {
  const lastGroup = page.locator('.settings-content .settings-group').last()
  async function open(section: string, shown: string): Promise<TourScreen> {
    await press(section)
    await page.mouse.move(900, 10)
    return screen(section, text(shown))
  }
  async function toEnd(section: string): Promise<TourScreen> {
    await lastGroup.evaluate((group) => group.scrollIntoView())
    return screen(`${section}, end`)
  }

  await press('Settings')
  yield open('General', 'Interface language')
  yield toEnd('General')
  await named('checkbox', 'Enable app lock').click()
  yield* overlay('PIN dialog')

  yield open('Models & routing', 'Default model')
  yield toEnd('Models & routing')
  await page.locator('.provider-card.is-new').click()
  yield screen('provider presets', dialog)
  await dialog.getByRole('button', { name: /^OpenRouter/ }).click()
  await named('combobox', 'Model').click()
  yield* overlay('model picker', page.locator('.model-picker'))
  yield* overlay('provider form', named('button', 'Test'))

  yield open('Data sources', 'Credentials')
  yield open('Shortcuts', 'Message sending')
  yield open('Data management', 'Complete backup and migration')
  await press('Restore complete backup')
  yield* overlay('restore dialog')
  yield toEnd('Data management')
  yield open('Assistant traces', 'Time range')
  await page.locator('.trace-run-header').first().click()
  await page
    .locator('.trace-run-header')
    .first()
    .evaluate((run) => run.scrollIntoView())
  yield screen('trace')
  await page.locator('.trace-filter button').first().click()
  yield* overlay('calendar', page.locator('.trace-calendar'))

  yield open('About', 'Developer mode')
  await page.locator('button.settings-row').last().click()
  yield* overlay('licenses')
  await press('Simulate available update')
  yield screen('update', named('button', 'Update now'))
  await press('Update now')
  yield screen('update, downloading', text('{{transferred}} / {{total}} · {{speed}}/s'))
  await press('Download in background')
  await press('Start onboarding')
  yield screen('onboarding', '.onboarding.at-peek')
  await press('Enter Varelith')
  yield screen('update, ready', named('button', 'Restart and update'))
  await press('Restart and update')
  yield* overlay('updated', named('button', 'Start using'))
}
