import { beforeEach, describe, expect, it } from 'vitest'
import { keyboard, mouse, focusByKeyboard } from './support/input-devices.ts'
import { fillLibrary, libraryScreen, noteTitle } from './support/library.ts'
import { drag } from './support/reader.ts'
import { useApplication } from './support/use-application.ts'

const app = useApplication()

const notes = (...numbers: number[]) => numbers.map(noteTitle)

describe.each([mouse, keyboard])('by $name', (input) => {
  const library = libraryScreen(() => app.page, input)
  const { press, titles, focusedName, shows } = library
  const sortedTitles = async () => (await titles()).toSorted()

  beforeEach(() => fillLibrary(app, 12))

  it('searches, filters, sorts and pages', async () => {
    await library.search('note 07')
    await expect.poll(titles).toEqual(notes(7))
    await shows('1 item')
    await library.search('lighthouse')
    await shows('No matches')
    await press('Clear search')
    await shows('13 items')

    await press('All · Filter content types')
    await input.press(app.page.getByRole('menuitemcheckbox', { name: 'PDF' }))
    await expect.poll(titles).toEqual(['Tide tables'])
    await app.page.keyboard.press('Escape')
    await press('Remove PDF')
    await library.select('Filter by reading status', 'Finished')
    await shows('No matches')
    await library.select('Filter by reading status', 'Unread')

    await library.select('Sort by', 'Title')
    await library.select('Items per page', '6 per page')
    await expect.poll(titles).toEqual(notes(1, 2, 3, 4, 5, 6))
    await press('Next page')
    await expect.poll(titles).toEqual(notes(7, 8, 9, 10, 11, 12))
    await press('3')
    await expect.poll(titles).toEqual(['Tide tables'])
    expect(await library.button('Next page').isDisabled()).toBe(true)
  })

  it('pins, edits and deletes, and finds it so after a restart', async () => {
    await library.cardAction('Note 03', 'Pin to top')
    await expect.poll(async () => (await titles())[0]).toBe('Note 03')

    await library.cardAction('Note 03', 'Edit details')
    await library.write('Title', '  ')
    await press('Save changes')
    await shows('Enter a title')
    await library.write('Title', '潮汐笔记')
    await library.write('Author', 'Maren Oakhollow')
    await press('Save changes')
    await expect.poll(focusedName).toBe('More actions: 潮汐笔记')

    await library.cardAction('Note 12', /^Delete/)
    await press('Cancel, keep current data')
    await library.cardAction('Note 11', /^Delete/)
    await press('Delete item')
    await expect.poll(focusedName).toBe('Open article: Note 10')

    await library.select('Items per page', '6 per page')
    await expect.poll(async () => (await app.desktop.store.getState()).settings.libraryPageSize).toBe(6)
    await app.restart()
    await expect.poll(titles).toEqual(['潮汐笔记', 'Tide tables', ...notes(12, 10, 9, 8)])
    await shows('Maren Oakhollow')
  })

  it('makes, fills, renames and deletes a collection', async () => {
    await library.chooseFromMenu('Add content', 'New collection')
    await library.write('Collection name', 'Tides')
    await press('New collection')
    await shows('“Tides” is empty')
    await press('Add to this collection: Tide tables')
    await expect.poll(titles).toEqual(['Tide tables'])

    await library.chooseFromMenu('Add content', 'Add existing items')
    await press('Add to this collection: Note 12')
    await press('Add to this collection: Note 11')
    await press('Remove from collection: Note 12')
    await dragToPendingArea('Note 10')
    await press('Add 2')
    await expect.poll(sortedTitles).toEqual([...notes(10, 11), 'Tide tables'])
    await library.cardAction('Note 11', 'Remove from collection')
    await expect.poll(sortedTitles).toEqual([...notes(10), 'Tide tables'])

    await press('Library · Back to all')
    await library.cardAction('Note 09', 'Add to collection')
    await input.press(app.page.getByRole('checkbox', { name: 'Tides' }))
    await library.write('Collection name', 'Later')
    await press('New collection')
    await expect.poll(() => app.page.getByRole('checkbox', { checked: true }).count()).toBe(2)
    await press('Done')
    await expect.poll(focusedName).toMatch(/^(Open|More actions)/)

    await library.cardAction('Tides', 'Rename collection')
    await library.write('Collection name', 'The sea')
    await press('Save name')
    await press('Open collection: The sea')
    await expect.poll(sortedTitles).toEqual([...notes(9, 10), 'Tide tables'])
    await press('Library · Back to all')
    await expect.poll(focusedName).toBe('Open collection: The sea')

    await library.cardAction('The sea', 'Delete collection')
    await press('Delete collection')
    await expect.poll(titles).toEqual(expect.arrayContaining(['Later', 'Note 10', 'Tide tables']))
    expect(await titles()).not.toContain('The sea')
  })

  it('comes back from an item to the same place', async () => {
    await library.select('Sort by', 'Title')
    await expect.poll(titles).toContain('Note 01')
    const card = library.button('Open article: Note 12')
    await (input === mouse ? card.hover() : focusByKeyboard(card))
    const scrollTop = await library.scrollTop()
    expect(scrollTop).toBeGreaterThan(0)

    await input.press(card)
    await shows('The text of Note 12.')
    await press('Back to library')
    await expect.poll(focusedName).toBe('Open article: Note 12')
    expect(await library.scrollTop()).toBe(scrollTop)
  })

  async function dragToPendingArea(title: string) {
    const handle = app.button(new RegExp(`^Drag “${title}”`))
    const target = app.page.locator('.collection-picker-pending')
    if (input === mouse) {
      const [from, to] = await Promise.all([handle.boundingBox(), target.boundingBox()])
      if (!from || !to) throw new Error('The picker is not laid out')
      return drag(app.page, { x: from.x + 10, y: from.y + 20 }, { x: to.x + 100, y: to.y + 100 })
    }
    // Escape ends a drag and leaves the dialog open.
    for (const last of ['Escape', 'Enter']) {
      await input.press(handle)
      await app.page.locator('.collection-picker-preview').waitFor()
      await app.page.keyboard.press('ArrowRight')
      await app.page.keyboard.press('ArrowRight')
      await target.and(app.page.locator('[data-over]')).waitFor()
      await app.page.keyboard.press(last)
      await app.page.locator('.collection-picker-preview').waitFor({ state: 'detached' })
    }
    await app
      .button(/^Drag “Note 09” · Text \S/)
      .and(app.page.locator(':focus'))
      .waitFor()
  }
})
