/** How to work with office documents, and what of the tools for them is missing. */
import { cutText } from '../../../../../shared/plain-text.ts';
import type { DocumentsKit } from '../../agent-options.ts';

const FAILURE_MAX = 200;

export function documentsPrompt(skills: readonly string[] = []): string {
  const loading =
    skills.length === 0
      ? ''
      : `сначала загрузи навык, который подходит к формату (${skills.join(', ')}), и следуй ему; `;
  return `Документы (Word, Excel, PowerPoint, PDF, Pages, Numbers, Keynote, OpenDocument): ${loading}читай документы инструментами \`docs_*\`, создавай и правь их кодом (\`tarn-python\`) и командами \`tarn-docs\`, результат проверяй глазами (\`doc_render\`). Не перезаписывай файл пользователя, если он сам об этом не просил.`;
}

/** For tools that run on this computer. Null when nothing is missing. */
export function documentsState(kit: DocumentsKit, hasToolServer: boolean): string | null {
  const ready = kit.current();
  if (!ready) {
    const state = kit.status();
    return state.kind === 'error' ? failedNote(state.message) : PREPARING;
  }
  const missing = [
    ...(hasToolServer ? [] : [NO_TOOL_SERVER]),
    ...(ready.soffice ? [] : [NO_OFFICE]),
  ];
  return missing.join('\n') || null;
}

function failedNote(message: string): string {
  return `Инструменты документов не удалось подготовить на этом компьютере (${cutText(message, FAILURE_MAX)}), поэтому \`tarn-docs\`, \`tarn-python\` и \`docs_*\` недоступны. Если задача связана с документами, скажи об этом пользователю. Текстовые файлы можно читать обычными инструментами.`;
}

const PREPARING =
  'Инструменты документов ещё готовятся на этом компьютере: приложение загружает для них среду и библиотеки, обычно это занимает несколько минут. `tarn-docs`, `tarn-python` и `docs_*` появятся сами. Если задача связана с документами, начни с того, для чего они не нужны, или попроси пользователя немного подождать.';

const NO_TOOL_SERVER =
  'Инструменты `docs_*` пока недоступны: работай с документами через `tarn-docs` и `tarn-python` на этом компьютере.';

const NO_OFFICE =
  'На этом компьютере не найден LibreOffice, поэтому нельзя конвертировать форматы, пересчитывать формулы и отображать файлы Office, iWork и ODF (PDF отображается и без него). Как обойтись без LibreOffice, сказано в навыках документов. Если без пересчёта или отображения не обойтись, предложи пользователю установить его.';
