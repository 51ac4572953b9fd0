// Photographs every screen of the real application, in each language and theme, into dist/sheet, and lists its flaws.

import { rmSync } from 'node:fs'
import { appPath } from '#main/app/paths.ts'
import { createApplication } from '#tests/app/support/application.ts'
import { flawsOf } from '#tests/app/support/inspection.ts'
import { tour } from '#tests/app/support/tour.ts'
import { startWeReadGateway } from '#tests/fixtures/weread-gateway.ts'

function chosen<Choice extends string>(...choices: Choice[]): Choice[] {
  const named = choices.filter((choice) => process.argv.includes(choice))
  return named.length > 0 ? named : choices
}

const gateway = await startWeReadGateway()

for (const language of chosen('en', 'ja', 'zh-CN')) {
  for (const theme of chosen('light', 'dark')) {
    await using app = createApplication({
      entry: appPath('tests/app/support/own-keychain-main.ts'),
      // The menu speaks the system's language.
      env: {
        LC_ALL: `${language.replace('-', '_')}.UTF-8`,
        VARELITH_SERVICE_ORIGINS: JSON.stringify({ wereadGateway: gateway.origin }),
      },
    })
    const folder = appPath(`dist/sheet/${language}-${theme}`)
    rmSync(folder, { recursive: true, force: true })
    let number = 100
    for await (const { name, page } of tour(app, language, theme)) {
      await page.screenshot({ path: `${folder}/${++number} ${name}.png` })
      for (const flaw of await flawsOf(page)) console.log(`${language} ${theme} ${name}: ${flaw}`)
    }
  }
}
gateway.close()
