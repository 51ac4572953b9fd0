import { z } from 'zod'
import { annotationIdsSchema } from './annotations.ts'
import { boundedStringSchema } from './scalars.ts'

const rectSchema = z.object({
  x: z.number(),
  y: z.number(),
  width: z.number().min(0),
  height: z.number().min(0),
})
export const annotationWindowOpenSchema = annotationIdsSchema.extend({ sourceRect: rectSchema.optional() })
export const responseSchema = z.object({ windowId: z.int().positive(), transitionId: z.int().positive() })

export const viewSchema = z.object({
  width: z.number().positive(),
  background: z.string().max(200),
  quote: z
    .object({
      text: boundedStringSchema,
      bounds: rectSchema,
      fontFamily: z.string().max(2000),
      fontSize: z.number().positive(),
      fontWeight: z.string().max(100),
      lineHeight: z.number().positive(),
      letterSpacing: z.string().max(100),
      color: z.string().max(200),
    })
    .nullable(),
})
