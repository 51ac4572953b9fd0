const lastOperations = new Map<string, Promise<unknown>>()

/** Runs the operations on one item's files one after another, whatever their outcome. */
export function withArticleSourceOperation<T>(
  articleId: string,
  operation: () => T | Promise<T>,
): Promise<T> {
  const result = (lastOperations.get(articleId) ?? Promise.resolve()).then(operation)
  const release = () => {
    if (lastOperations.get(articleId) === settled) lastOperations.delete(articleId)
  }
  const settled = result.then(release, release)
  lastOperations.set(articleId, settled)
  return result
}
