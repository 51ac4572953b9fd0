import { expect, it } from 'vitest'
import { parseReadingMemoryModelManifest } from './parse-manifest.ts'
import { builtInManifest, readingMemoryModelRelease } from './release.ts'

const { manifestText } = readingMemoryModelRelease

it('accepts the manifest that ships', () => {
  expect(parseReadingMemoryModelManifest(JSON.parse(manifestText))).toEqual(builtInManifest)
  expect(readingMemoryModelRelease.downloadSizeBytes).toBe(218_726_989)
})

it.each([
  [
    '"schemaVersion": 1',
    '"schemaVersion": 1, "more": 1',
    'manifest must contain only: schemaVersion, internalId',
  ],
  ['"dtype": "q4"', '"dtype": "q8"', 'runtime.dtype must equal "q4"'],
  ['"win32-x64"', '"linux-x64"', 'supportedPlatforms does not match the fixed model release'],
  ['"sizeBytes": 1765', '"sizeBytes": "1765"', 'artifact.files[0].sizeBytes must be a positive safe integer'],
  ['"sizeBytes": 1765', '"sizeBytes": 1766', 'artifact.downloadSizeBytes does not match artifact file sizes'],
  ['6e1f', '6E1F', 'artifact.files[0].sha256 must be a lowercase SHA-256 digest'],
  ['"config.json"', '"Config.json"', 'artifact.files does not contain the fixed artifact paths'],
  ['"kind": "notice"', '"kind": "terms"', 'legal.files does not contain the fixed legal files'],
  ...['../config.json', '/config.json', 'a\\\\b', 'a//b', 'CON.json', 'name.'].map((path) => [
    '"config.json"',
    `"${path}"`,
    'artifact.files[0].path must be a safe relative path',
  ]),
])('refuses %s changed to %s', (from, to, reason) => {
  expect(() => parseReadingMemoryModelManifest(JSON.parse(manifestText.replace(from, to)))).toThrow(
    `Invalid reading memory model manifest: ${reason}`,
  )
})
