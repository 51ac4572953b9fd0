import './watch-turns.ts'
import '#tests/app/support/test-model-main.ts'
