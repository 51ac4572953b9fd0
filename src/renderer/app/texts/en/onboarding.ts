import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const onboarding = {
  ariaLabel: 'Start your first reading',
  titleStart: 'Read a passage.',
  titleEnd: 'Save a thought.',
  description: 'Highlight the text, write down a thought, and talk it over with a reading assistant.',
  enter: 'Enter Varelith',
  skipShow: 'Skip',
  muteMusic: 'Mute music',
  unmuteMusic: 'Unmute music',
  entering: 'Entering',
  enterFailed: 'Failed to enter the app.',
  languageFailed: 'Failed to change the language.',
  aiNote:
    'Reading and highlighting work without AI. Connect your own model in Settings when you want to talk with an assistant.',
  demo: {
    before:
      'The margins of a page leave room for the hand that holds it. Then readers began to write there. ',
    highlight: 'From then on, a book held more than one voice.',
    after: ' Open it years later, and the notes are still waiting for an answer.',
    thought: 'So the margin is where the reader gets to speak.',
    reply: 'Then start with this line. What would you say back to the author?',
  },
} satisfies Texts['onboarding']
