/** The skills that come with the tools for documents, and go with them. */
export const DOCUMENT_SKILL_NAMES = [
  'tarn-docx',
  'tarn-xlsx',
  'tarn-pptx',
  'tarn-pdf',
  'tarn-office-formats',
] as const;
