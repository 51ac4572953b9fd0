import './library-skeleton.css'

const CARD_COUNT = 6

export function LibrarySkeleton() {
  return (
    <section className="library-skeleton" aria-busy="true">
      <div className="library-skeleton-header">
        <i className="is-title" />
        <i className="is-search" />
        <div className="library-skeleton-toolbar">
          <i />
          <i />
        </div>
        <i className="is-action" />
      </div>
      <div className="library-skeleton-grid">
        {Array.from({ length: CARD_COUNT }, (_, index) => (
          <div key={index} className="library-skeleton-card">
            <i className="is-cover" />
            <i className="is-byline" />
            <i className="is-name" />
          </div>
        ))}
      </div>
    </section>
  )
}
