/**
 * Hundreds of paragraphs wait at once, and only those in sight should spin and shimmer: this marks them. Gives the
 * function to call after each change of the translation under `root`.
 */
export function createWaitingWatch(root: Element): () => void {
  const watched = new Set<Element>()
  const sight = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) target.classList.toggle('is-in-sight', isIntersecting)
  })
  return () => {
    const waiting = new Set(root.querySelectorAll('[data-reader-translation-status="translating"]'))
    for (const element of watched.difference(waiting)) {
      sight.unobserve(element)
      watched.delete(element)
    }
    for (const element of waiting.difference(watched)) {
      sight.observe(element)
      watched.add(element)
    }
  }
}
