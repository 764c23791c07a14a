import { z } from 'zod';
import {
  RENDERER_REPORT_KINDS,
  RENDERER_REPORT_LIMITS,
} from '../../../shared/error-reports/window-reports.ts';

const rendererErrorReportSchema = z.strictObject({
  kind: z.enum(RENDERER_REPORT_KINDS),
  name: z.string().max(RENDERER_REPORT_LIMITS.name),
  message: z.string().max(RENDERER_REPORT_LIMITS.message),
  stack: z.string().max(RENDERER_REPORT_LIMITS.stack),
  componentStack: z.string().max(RENDERER_REPORT_LIMITS.componentStack).exactOptional(),
});

export type RendererErrorReport = z.infer<typeof rendererErrorReportSchema>;

/** Null for a report of another form: a window that fails must not make more failures. */
export function rendererErrorReport(value: unknown): RendererErrorReport | null {
  return rendererErrorReportSchema.safeParse(value).data ?? null;
}
