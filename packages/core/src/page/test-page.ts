import { JSDOM } from 'jsdom'

export const pageDocument = new JSDOM('<!doctype html>').window.document

export function articleOf(html: string): HTMLElement {
  const article = pageDocument.createElement('article')
  article.innerHTML = html
  return article
}
