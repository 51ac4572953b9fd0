export { readChatGptAccountState } from './account.ts'
export { disconnectChatGptAccount } from './disconnect.ts'
export { cancelChatGptSignIn } from './epoch.ts'
export { signInChatGptAccount } from './sign-in.ts'
