import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { isValidAppLockPin } from '#ipc/app-lock.ts'
import { appLockPinRef, deleteStoredSecret, readStoredSecret, saveStoredSecret } from '#main/app/secrets.ts'
import { parseJsonObject } from '#shared/json.ts'

/** What the keychain holds in place of the PIN. */
interface AppLockPinRecord {
  version: 1
  salt: string
  hash: string
  keyLength: typeof appLockPinKeyLength
}

const appLockPinKeyLength = 32

export async function hasAppLockPin(): Promise<boolean> {
  return (await readAppLockPinRecord()) !== undefined
}

export async function saveAppLockPin(pin: string): Promise<void> {
  if (!isValidAppLockPin(pin)) throw new Error('APP_LOCK_PIN_INVALID')
  const salt = randomBytes(16).toString('base64url')
  const hash = (await hashAppLockPin(pin, salt)).toString('base64url')
  const record: AppLockPinRecord = { version: 1, salt, hash, keyLength: appLockPinKeyLength }
  await saveStoredSecret(appLockPinRef(), JSON.stringify(record))
}

export async function verifyAppLockPin(pin: string): Promise<boolean> {
  const record = isValidAppLockPin(pin) && (await readAppLockPinRecord())
  if (!record) return false
  const stored = Buffer.from(record.hash, 'base64url')
  const entered = await hashAppLockPin(pin, record.salt)
  return stored.length === entered.length && timingSafeEqual(stored, entered)
}

export function deleteAppLockPin(): Promise<void> {
  return deleteStoredSecret(appLockPinRef())
}

async function readAppLockPinRecord() {
  return parseAppLockPinRecord(await readStoredSecret(appLockPinRef()))
}

function parseAppLockPinRecord(text: string): AppLockPinRecord | undefined {
  const { version, salt, hash, keyLength } = parseJsonObject(text) ?? {}
  if (version !== 1 || keyLength !== appLockPinKeyLength) return undefined
  return typeof salt === 'string' && typeof hash === 'string' ? { version, salt, hash, keyLength } : undefined
}

/** Uses the salt's base64 text as it is. If it were decoded first, existing PINs would no longer match. */
function hashAppLockPin(pin: string, salt: string): Promise<Buffer> {
  return new Promise((resolve, reject) =>
    scrypt(pin, salt, appLockPinKeyLength, { N: 16_384, r: 8, p: 1 }, (error, key) =>
      error ? reject(error) : resolve(key),
    ),
  )
}
