import { expect, it } from 'vitest'
import type { ProviderDraft } from '#renderer/settings/models/provider-draft.ts'
import { editModelList, withFetchedModels, type ModelListEdit } from './model-list.ts'

const [flash, pro] = ['deepseek-flash', 'deepseek-v4-pro']
const draft: ProviderDraft = { presetId: 'deepseek', modelName: 'mine', modelNames: ['mine', pro] }
const listOf = ({ modelName, modelNames }: ProviderDraft) => [modelName, modelNames]

it.each<[ModelListEdit, string, string[]]>([
  [{ type: 'use', name: pro }, pro, ['mine', pro]],
  [{ type: 'rename', name: 'mine', to: pro }, pro, [pro]],
  [{ type: 'remove', name: 'mine' }, pro, [pro]],
  [{ type: 'restore', name: flash }, 'mine', [flash, pro, 'mine']],
])('%o', (edit, modelName, modelNames) => {
  expect(listOf(editModelList(draft, ['mine', pro], edit))).toEqual([modelName, modelNames])
})

it('keeps a hidden preset model hidden after a fetch, while an account replaces its whole list', () => {
  expect(listOf(withFetchedModels(draft, [flash, 'new']))).toEqual(['mine', ['mine', pro, 'new']])
  expect(listOf(withFetchedModels({ ...draft, presetId: 'chatgpt' }, ['new']))).toEqual(['new', ['new']])
})
