import { z } from 'zod'
import type { AnnotationWindowChannels } from '#ipc/annotation-window.ts'
import { distillationTransitions } from '#shared/annotation-windows.ts'
import { distillationSchema } from './annotation-shapes.ts'
import { boundedStringSchema, idSchema } from './scalars.ts'
import type { Schemas } from './schemas.ts'

const rectSchema = z.object({
  x: z.number(),
  y: z.number(),
  width: z.number().min(0),
  height: z.number().min(0),
})
const idsSchema = z.object({ articleId: idSchema, annotationId: idSchema })
const annotationWindowOpenSchema = idsSchema.extend({ sourceRect: rectSchema.optional() })
const responseSchema = z.object({ windowId: z.int().positive(), transitionId: z.int().positive() })

const viewSchema = z.object({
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

export const annotationWindowIpcInvokeSchemas: Schemas<AnnotationWindowChannels> = {
  'annotation-discussion:open': z.tuple([
    annotationWindowOpenSchema.extend({ thoughtDraft: z.string().max(8192).trim().min(1).optional() }),
  ]),
  'annotation-discussion:close-article': z.tuple([z.object({ articleId: idSchema })]),
  'annotation-discussion:transition-response': z.tuple([
    z.discriminatedUnion('type', [
      responseSchema.extend({ type: z.literal('measured'), view: viewSchema }),
      responseSchema.extend({ type: z.literal('ready'), prepared: z.boolean() }),
      responseSchema.extend({ type: z.literal('finished') }),
    ]),
  ]),
  'annotation-sedimentation:open': z.tuple([annotationWindowOpenSchema]),
  'annotation-sedimentation:commit': z.tuple([
    idsSchema.extend({
      transition: z.enum(distillationTransitions),
      distillation: z.union([distillationSchema, z.undefined()]),
    }),
  ]),
}
