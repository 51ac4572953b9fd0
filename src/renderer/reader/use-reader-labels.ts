import { readerUiLabels, type ReaderUiLabels } from '#renderer/app/texts/reader-ui-labels.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'

const labelsByLanguage = new Map<string, ReaderUiLabels>()

/** What the reader's views say, in the active language. */
export function useReaderLabels(): ReaderUiLabels {
  const { language } = useTexts()
  const labels = labelsByLanguage.get(language) ?? readerUiLabels()
  labelsByLanguage.set(language, labels)
  return labels
}
