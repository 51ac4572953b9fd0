import './own-keychain.ts'
import { runApplication } from '#main/start/application.ts'
import { testModelOptions } from '#tests/fixtures/model-hub.ts'

// The application with the small test model, which it downloads from the hub at TEST_MODEL_HUB.
await runApplication({ localModel: testModelOptions(process.env['TEST_MODEL_HUB']) })
