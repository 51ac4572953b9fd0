// npm run kill:answers -- [kills]
import { killDuringAnswers } from '#tests/durability/kill-answers.ts'

const kills = Number(process.argv.at(-1)) || 200
const answered = await killDuringAnswers(kills)
console.log(
  `${kills} kills: each of ${answered} questions was answered exactly once, and no run stayed open.`,
)
