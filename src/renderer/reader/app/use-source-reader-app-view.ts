import type { ReaderAppViewProps, SourceReaderViewInput } from '#renderer/reader/contract.ts'
import { useAssistantPassageReveal } from '#renderer/reader/passages/use-passage-reveal.ts'
import { useSearchReveal } from '#renderer/reader/search/use-search-reveal.ts'
import { useReaderSearchNavigation } from '#renderer/reader/search/use-reader-search-navigation.ts'
import type { SourceReaderApp } from './use-source-reader-app.ts'
import { readerViewProps } from './view-props.ts'

/** The props of `ReaderAppView`, search included. A reader calls it once it has measured. */
export function useSourceReaderAppView({ app, ...input }: SourceReaderViewInput & { app: SourceReaderApp }): {
  searchOpen: boolean
  viewProps: ReaderAppViewProps
} {
  const { externalPreparing, pattern, revealSearchMatch, text } = input.adapter.search
  const { activeMatch, search } = useReaderSearchNavigation(text, {
    externalPreparing,
    pattern,
    scopeKey: input.article.id,
  })

  const match = search.open && !search.preparing ? activeMatch : null
  const searchBoxes = useSearchReveal(match, revealSearchMatch)
  const passageFlashBoxes = useAssistantPassageReveal(input.article.id, input.adapter.passages)

  const props = readerViewProps(app, input)
  return {
    searchOpen: search.open,
    viewProps: {
      ...props,
      annotations: { ...props.annotations, passageFlashBoxes, searchBoxes },
      toolbar: { ...props.toolbar, search },
    },
  }
}
