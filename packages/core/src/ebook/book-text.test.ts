import { expect, test } from 'vitest'
import { ebookArticleText, ebookChapterParagraphs } from './book-text.ts'

test.each([
  ['<h1> A\n title </h1><p>x&nbsp;&amp; <b>y</b></p><p> </p>', ['A title', 'x & y']],
  ['<ul><li><p>once</p></li></ul>', ['once']],
  ['<li>own <div><p>twice</p></div></li>', ['own twice', 'twice']],
  ['bare <div>text</div>', ['bare text']],
  ['<p>shown<template><p>not</p></template><p>unclosed', ['shown', 'unclosed']],
  ['<p></p>', []],
])('the paragraphs of %j are %j', (html, paragraphs) => {
  expect(ebookChapterParagraphs(html)).toEqual(paragraphs)
})

test('a chapter without text adds no gap to the book text', () => {
  expect(ebookArticleText([{ html: '<p>a</p><p>b</p>' }, { html: '' }, { html: 'c' }])).toBe('a\n\nb\n\nc')
})
