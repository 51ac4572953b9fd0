// npm run kill:writes -- [rounds]
import { killDuringWrites } from '#tests/durability/kill-rounds.ts'

const rounds = Number(process.argv.at(-1)) || 200
const answered = await killDuringWrites(rounds)
console.log(`${rounds} kills: the library was intact each time and held all ${answered} answered writes.`)
