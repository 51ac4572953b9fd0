// An update runs this with the new version's Node before it gives that version a place.
import { assertSqliteLoads } from '#main/db/open.ts'
import './application.ts'
import './services.ts'

assertSqliteLoads()
