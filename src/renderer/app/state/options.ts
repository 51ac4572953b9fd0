import { defaultUserAnnotationColor } from '#shared/user-profile.ts'

export const annotationColors = [
  defaultUserAnnotationColor,
  '#efa927',
  '#8ab6d6',
  '#6fa48f',
  '#9eb376',
  '#d98aa5',
  '#b99ac8',
  '#d58b63',
  '#a7b8e8',
  '#c8b88a',
] as const
