import './count-timers.ts'
import '#tests/app/support/test-model-main.ts'
