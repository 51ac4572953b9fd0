import { useMemo } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { ReaderAnnotationActions } from '#renderer/reader/contract.ts'

export type CardActions = Pick<
  ReaderAnnotationActions,
  | 'onChangeAnnotationColor'
  | 'onDeleteAnnotation'
  | 'onEditComment'
  | 'onFocusAnnotation'
  | 'onOpenAnnotationDiscussion'
  | 'onScrollToHighlight'
>

/** One record that always calls the newest actions, so that a render of the reader draws no card again. */
export function useCardActions(actions: CardActions): CardActions {
  const latest = useStableCallback(() => actions)
  return useMemo(
    () => ({
      onChangeAnnotationColor: (...args) => latest().onChangeAnnotationColor(...args),
      onDeleteAnnotation: (id) => latest().onDeleteAnnotation(id),
      onEditComment: (...args) => latest().onEditComment(...args),
      onFocusAnnotation: (id) => latest().onFocusAnnotation(id),
      onOpenAnnotationDiscussion: (...args) => latest().onOpenAnnotationDiscussion(...args),
      onScrollToHighlight: (id) => latest().onScrollToHighlight(id),
    }),
    [latest],
  )
}
