/** The library was written by a version whose format this one must not touch. */
export class DatabaseTooNewError extends Error {
  override readonly name = 'DatabaseTooNewError'
  readonly code = 'DATABASE_TOO_NEW'
  readonly requiredReaderLevel: number
  readonly supportedReaderLevel: number
  readonly unknownMigrationIds: string[]

  constructor(requiredReaderLevel: number, supportedReaderLevel: number, unknownMigrationIds: string[] = []) {
    super('DATABASE_TOO_NEW')
    this.requiredReaderLevel = requiredReaderLevel
    this.supportedReaderLevel = supportedReaderLevel
    this.unknownMigrationIds = unknownMigrationIds
  }
}
