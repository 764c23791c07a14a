/** One answer of the agent in an exported chat. */
import type { AssistantMessage, MessagePart } from '../../../domain/chats/chat-records.ts';
import type {
  PermissionPart,
  PlanPart,
  QuestionPart,
  ToolPart,
} from '../../../domain/chats/message-parts.ts';
import { permissionActionText } from '../../texts/permission-texts.ts';
import { toolTitleText } from '../../texts/title-texts.ts';
import type { Translator } from '../../texts/translator.ts';
import { firstLine, folded, inlineCode, oneLine, quoted } from './markdown-pieces.ts';

const PLAN_STEP_MARKS = { todo: '[ ]', doing: '[ ]', done: '[x]', skipped: '[-]' } as const;

/** Steps are folded where they happened; the files stand together at the end. */
export function assistantToMarkdown(
  t: Translator,
  { parts, error, summary }: Pick<AssistantMessage, 'parts' | 'error' | 'summary'>,
): string {
  const blocks: string[] = [];
  const files: string[] = [];
  let steps: string[] = [];
  const foldSteps = () => {
    if (steps.length === 0) return;
    blocks.push(folded(`${t('export.steps')}: ${steps.length}`, steps.join('\n')));
    steps = [];
  };
  for (const part of parts) {
    if (part.type === 'tool') steps.push(toolLine(t, part));
    else if (part.type === 'permission') steps.push(permissionLine(t, part));
    else if (part.type === 'file') {
      files.push(`- ${inlineCode(part.path)} — ${t(`chat.file.${part.change}`)}`);
    } else {
      const own = blocksOf(t, part);
      if (!own) continue;
      foldSteps();
      blocks.push(...own.filter(block => block !== ''));
    }
  }
  foldSteps();
  if (files.length > 0) blocks.push(`**${t('export.files')}**`, files.join('\n'));
  if (error) blocks.push(quoted(`${t('chat.error')}: ${oneLine(error)}`));
  const body = blocks.join('\n\n');
  return summary ? folded(t('chat.summary'), body) : body;
}

/** Null for what a document can't show. */
function blocksOf(t: Translator, part: MessagePart): readonly string[] | null {
  switch (part.type) {
    case 'text':
      return [part.markdown.trim()];
    case 'recap':
      return [part.recap.trim(), part.ask ? `**${part.ask.trim()}**` : ''];
    case 'chapter':
      return [`### ${oneLine(part.title)}`, part.summary?.trim() ?? ''];
    case 'proposal':
      return [quoted(`**${oneLine(part.title)}** — ${oneLine(part.brief)}`)];
    case 'plan':
      return [`**${t('chat.plan.title')}**`, planLines(part)];
    case 'question':
      return questionBlocks(t, part);
    default:
      return null;
  }
}

function toolLine(t: Translator, part: ToolPart): string {
  const command = firstLine(part.details.command ?? '');
  return [
    `- ${oneLine(toolTitleText(t, part))}`,
    command && `: ${inlineCode(command)}`,
    part.status === 'error' && ` — ${t('chat.error')}`,
  ]
    .filter(Boolean)
    .join('');
}

function permissionLine(t: Translator, part: PermissionPart): string {
  const { action, detail } = permissionActionText(t, part);
  const shown = firstLine(detail);
  // Of a tool's arguments, one on each line, it is only the brace.
  const code = /^({}?)?$/.test(shown) ? '' : ` ${inlineCode(shown)}`;
  return `- ${t('export.permission')}: ${oneLine(action)}${code} — ${decisionText(t, part)}`;
}

function decisionText(t: Translator, { decision, expired }: PermissionPart): string {
  if (expired) return t('chat.permission.expired');
  return decision ? t(`chat.permission.decided.${decision}`) : t('export.pending');
}

function planLines({ steps }: PlanPart): string {
  return steps
    .map(({ status, text }) => `- ${PLAN_STEP_MARKS[status]} ${oneLine(text)}`)
    .join('\n');
}

function questionBlocks(t: Translator, part: QuestionPart): readonly string[] {
  const { questions, answers, expired, dismissed } = part;
  const missing = expired ? 'expired' : dismissed ? 'dismissed' : 'pending';
  return questions.map(({ question }, index) => {
    const answer = answers?.[index]?.join(', ') || t(`export.unanswered.${missing}`);
    return quoted(`**${t('export.question')}:** ${oneLine(question)}`, '', oneLine(answer));
  });
}
