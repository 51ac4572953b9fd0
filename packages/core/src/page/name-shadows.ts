/** A document or a form offers these under their names and ids, in the place of its own members. */
const CONTROLS = 'button, fieldset, input, object, output, select, textarea'
const shadows = [
  { selector: `:is(${CONTROLS}, form img)[id]`, attribute: 'id' },
  { selector: `:is(${CONTROLS}, embed, iframe, img)[name]`, attribute: 'name' },
  // Last: only now are a form's own members within reach.
  { selector: 'form[name]', attribute: 'name' },
]

/** The first thing to do with a stranger's document: `<img name="createElement">` hides that very method. */
export function removeNameShadows(page: Document): Document {
  const members: Document = Object.getPrototypeOf(page)
  for (const { selector, attribute } of shadows) {
    for (const element of members.querySelectorAll.call(page, selector)) element.removeAttribute(attribute)
  }
  return page
}
