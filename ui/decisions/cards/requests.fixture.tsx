/** The cards of a chat "c" over a field to type in; the test sees what they send. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { PermissionPart, QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { PermissionCard } from './permission-card.tsx';
import { QuestionCard } from './question-card.tsx';
import '../../tokens.css';
import '../../base.css';

const { app, answers, calls } = await startScriptedWindow({
  'settings.load': { language: 'en' },
  'agent.answerPermission': undefined,
  'agent.answerQuestion': undefined,
  'agent.dismissQuestion': undefined,
});
const root = createRoot(document.getElementById('root') as HTMLElement);

function show(...parts: readonly (PermissionPart | QuestionPart)[]): void {
  const cards = parts.map(part =>
    part.type === 'permission' ? (
      <PermissionCard key={part.id} chatId="c" part={part} />
    ) : (
      <QuestionCard key={part.id} chatId="c" part={part} interrupted={false} />
    ),
  );
  flushSync(() =>
    root.render(
      <AppProvider value={{ app }}>
        {cards}
        <textarea aria-label="Message" />
      </AppProvider>,
    ),
  );
}

show();
Object.assign(window, {
  app,
  answers,
  show,
  sent: () => calls.filter(([method]) => /answer|dismiss/.test(method)).map(([, a]) => a.slice(1)),
});
