import { expect, test } from 'vitest'
import { desktopIpcChannels, type DesktopIpcChannel } from '#ipc/contract.ts'
import { serializeDesktopIpcError } from '#ipc/errors/desktop-ipc-error.ts'
import { validateDesktopIpcInvokeArgs } from './validate.ts'

const anchor = { exact: 'a', prefix: '', suffix: '', start: 1, end: 2 }
const annotation = {
  id: 'n',
  anchor,
  author: { kind: 'user', username: 'me' },
  color: '#fff',
  comments: [],
  createdAt: 't',
  updatedAt: 't',
}
const save = (changes: object) => [{ articleId: 'a', annotation: { ...annotation, ...changes } }]
const distil = { articleId: 'a', annotationId: 'n', expectedDistillationUpdatedAt: null }
const textFiles = (count: number, bytes: number) => [
  { kind: 'files', files: Array<unknown>(count).fill({ fileName: 'a.txt', data: new ArrayBuffer(bytes) }) },
]

const refusal = (channel: DesktopIpcChannel, args: unknown[]) =>
  validateDesktopIpcInvokeArgs(channel, args).then(() => undefined, serializeDesktopIpcError)

test.for<[string, DesktopIpcChannel, unknown[]]>([
  ['one argument too many', 'article:get', ['a', 'b']],
  ['an unknown kind of anchor', 'article:save-annotation', save({ anchor: { ...anchor, kind: 'epub' } })],
  [
    'a PDF anchor without boxes',
    'article:save-annotation',
    save({ anchor: { ...anchor, kind: 'pdf-text' } }),
  ],
  [
    'an anchor that ends before it starts',
    'article:save-annotation',
    save({ anchor: { ...anchor, start: 3 } }),
  ],
  ['an agent without its id', 'article:save-annotation', save({ author: { kind: 'agent', username: 'a' } })],
  ['a distillation write without the key', 'article:save-annotation-distillation', [distil]],
  ['a null distillation', 'article:save-annotation-distillation', [{ ...distil, distillation: null }]],
  ['half of a chat selection', 'article:reader-chat-state', [{ articleId: 'a', selectedAssistantId: 'b' }]],
  ['a long avatar that is no image', 'user:save', [{ avatar: 'x'.repeat(5000) }]],
  ['a page size that is not offered', 'settings:save', [{ libraryPageSize: 10 }]],
  ['a name of blanks', 'library-collection:create', [{ name: ' \u3000' }]],
  ['an FTP address', 'article:import-url', [{ url: 'ftp://example.com/a' }]],
  ['a view in place of a buffer', 'pdf:import-file', [{ fileName: 'a.pdf', data: new Uint8Array(1) }]],
  ['text files that are too large together', 'text:import-prepare', textFiles(33, 2 ** 21)],
])('refuses %s', async ([, channel, args]) => {
  expect(await refusal(channel, args)).toMatchObject({ code: 'IPC_INVALID_ARGS', detail: { channel } })
})

test.for<[string, DesktopIpcChannel, unknown[], unknown[]]>([
  ['drops undeclared keys', 'article:save-annotation', save({ note: 'x' }), save({})],
  ['trims', 'library-collection:create', [{ name: ' Essays ' }], [{ name: 'Essays' }]],
  [
    'keeps a key without a value',
    'settings:save',
    [{ libraryPageSize: undefined }],
    [{ libraryPageSize: undefined }],
  ],
  [
    'reads an empty file type as none',
    'pdf:import-file',
    [{ fileName: 'a', data: new ArrayBuffer(0), mimeType: '' }],
    [{ fileName: 'a', data: new ArrayBuffer(0), mimeType: undefined }],
  ],
  ['leaves the arguments of a channel that takes none', 'app:info', [1], [1]],
])('%s', async ([, channel, args, received]) => {
  expect(await validateDesktopIpcInvokeArgs(channel, args)).toStrictEqual(received)
})

test('reports the first twenty issues with their paths', async () => {
  const members = Array<unknown>(30).fill({ kind: 'article', id: '' })
  const { detail } = (await refusal('library-collection:add-members', [{ collectionId: 'c', members }])) ?? {}
  const issues = detail?.['issues']
  expect(issues).toHaveLength(20)
  expect(issues).toContainEqual({
    code: 'too_small',
    message: expect.any(String),
    path: [0, 'members', 19, 'id'],
  })
})

test('no two channels share a route', () => {
  const routes = Object.values(desktopIpcChannels).map(({ method }) => method)
  expect(new Set(routes).size).toBe(routes.length)
})
