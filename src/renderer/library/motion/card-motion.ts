import { boxOf, boxStyle, type Box } from './boxes.ts'
import { FADE, MOVE } from './curves.ts'
import { createLayer } from './elements.ts'
import { coverCopy, type ReaderPaperTarget } from './reader-shape.ts'
import type { CoverMotion, ReaderStage } from './reader-stage.ts'

const CARD_COLOR = 'var(--app-leaf)'

const asCard = (box: Box) => ({ ...boxStyle(box), backgroundColor: CARD_COLOR })
const asPaper = ({ box, color = CARD_COLOR }: ReaderPaperTarget) => ({
  ...boxStyle(box),
  backgroundColor: color,
})

/** A flat cover grows into the paper as a sheet, while its print grows with it and fades. */
export const cardMotion: CoverMotion = {
  open(stage, cover) {
    const { run, overlay, backdrop, shape } = stage
    const card = boxOf(cover)
    const sheet = buildSheet(stage, asCard(card))
    const face = sheet.appendChild(coverCopy(shape, card.height))
    run.play(backdrop, { opacity: [0, 1] }, 0, 220, FADE)

    return (paper) => {
      const start = run.elapsed()
      run.play(sheet, [asCard(card), asPaper(paper)], start, 320, MOVE)
      run.play(face, { scale: [1, paper.box.width / card.width] }, start, 320, MOVE)
      run.play(face, { opacity: [1, 0] }, start, 150, FADE)
      run.play(overlay, { opacity: [1, 0] }, start + 200, 140, FADE)
    }
  },

  close(stage, paper) {
    const { run, overlay, backdrop, shape } = stage
    const sheet = buildSheet(stage, asPaper(paper))
    run.play(overlay, { opacity: [0, 1] }, 0, 80, FADE)

    return (cover) => {
      const start = Math.max(80, run.elapsed())
      run.play(backdrop, { opacity: [1, 0] }, start + 40, 180, FADE)
      if (!cover) {
        run.play(sheet, { opacity: [1, 0], scale: [1, 0.96] }, start, 180, FADE)
        return
      }
      const card = boxOf(cover)
      const face = sheet.appendChild(coverCopy(shape, card.height))
      const flight = () => (cover.isConnected ? [asPaper(paper), asCard(boxOf(cover))] : null)
      run.pursue(sheet, flight, start, 260, MOVE)
      run.play(face, { scale: [paper.box.width / card.width, 1] }, start, 260, MOVE)
      run.play(face, { opacity: [0, 1] }, start + 100, 160, FADE)
    }
  },
}

function buildSheet({ overlay }: ReaderStage, style: Record<string, string>) {
  const sheet = overlay.appendChild(createLayer('reader-transition-sheet'))
  Object.assign(sheet.style, style)
  return sheet
}
