import type { Subsystem } from '#main/app/subsystem.ts'
import { beginEpoch, cancelChatGptSignIn } from './epoch.ts'

export const chatGptAccountSubsystem: Subsystem = {
  // What is under way belongs to the account of the library that is being replaced.
  beforeDatabaseRestore: () => void beginEpoch(),
  dispose: cancelChatGptSignIn,
}
