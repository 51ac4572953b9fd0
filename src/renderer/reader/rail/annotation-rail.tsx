import { memo, useRef, type Ref } from 'react'
import type { DistillationAnimation } from '#renderer/reader/bookcase-props.ts'
import { AnnotationCard, type CardContext } from '#renderer/reader/cards/annotation-card.tsx'
import type { ReaderAgents } from '#renderer/reader/contract.ts'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { isInBand, useVisibleBand } from '#renderer/reader/view/use-visible-band.ts'
import { EmptyNotes } from './empty-notes.tsx'
import type { AnnotationRailItem } from './rail-placement.ts'
import { useReaderAnnotationRail, type AnnotationRailInput } from './use-reader-annotation-rail.ts'
import './rail.css'

interface AnnotationRailProps extends AnnotationRailInput, CardContext {
  distillationAnimation?: DistillationAnimation | null
  ordinals: ReadonlyMap<string, number>
  pendingAgents: ReaderAgents['pendingAnnotationAgents']
  ref: Ref<HTMLElement>
  showEmptyNotes: boolean
}

/** The cards near the viewport. Without room for a rail, only the active one shows, in a corner. */
export const AnnotationRail = memo(function AnnotationRail({ ref, ...props }: AnnotationRailProps) {
  const { activeId, distillationAnimation: animation, layout } = props
  const labels = useReaderLabels()
  const { exitingIds, items, noteRef } = useReaderAnnotationRail(props)
  const layerRef = useRef<HTMLDivElement>(null)
  const band = useVisibleBand(layerRef, items.length > 0 ? props.boxes : null)

  const hasRail = layout.mode !== 'stacked'
  const isDrawn = (item: AnnotationRailItem) =>
    item.annotation.id === activeId || (hasRail && isInBand(item, band, item.height))

  return (
    <aside ref={ref} className="reader-annotation-rail" aria-label={labels.annotationRail}>
      <div ref={layerRef}>
        {props.showEmptyNotes && hasRail && <EmptyNotes layout={layout} />}
        {items.filter(isDrawn).map((item) => {
          const { id } = item.annotation
          return (
            <AnnotationCard
              key={id}
              ref={noteRef}
              actions={props.actions}
              active={id === activeId}
              agents={props.agents}
              animation={animation?.annotationId === id ? animation : null}
              distillationColor={props.distillationColor}
              docked={!hasRail}
              exiting={exitingIds.has(id)}
              item={item}
              ordinal={props.ordinals.get(id)}
              pendingAgents={props.pendingAgents.get(id)}
              userProfile={props.userProfile}
            />
          )
        })}
      </div>
    </aside>
  )
})
