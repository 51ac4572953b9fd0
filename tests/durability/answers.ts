/** What the writer tells once a write has returned. */
export type Answer = [kind: 'started' | 'thread' | 'deleted' | 'filled', id: string]

/** A file descriptor of its own: the log goes to the standard output. */
export const answerChannel = 3
export const commentsPerThread = 3
export const membersPerCollection = 20
