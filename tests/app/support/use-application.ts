import { afterAll, beforeAll, expect } from 'vitest'
import { createApplication, type Application, type ApplicationOptions } from './application.ts'

/** One application for all tests of a file. An uncaught error in one of its pages fails the file. */
export function useApplication(options?: ApplicationOptions): Application {
  const application = createApplication(options)
  beforeAll(() => application.start())
  afterAll(async () => {
    await application.dispose()
    expect(application.pageErrors).toEqual([])
  })
  return application
}
