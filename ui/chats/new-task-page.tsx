import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { DropArea } from '../composer/attachments/drop-area.tsx';
import { ChatComposer } from '../composer/chat-composer.tsx';
import { AgentSettingsPanel } from '../tasks/agent-settings/agent-settings-panel.tsx';
import './new-task-page.css';

/** Where a task begins: a greeting, and the place to write it. */
export function NewTaskPage() {
  const t = useT();
  const fullName = useStore(({ auth }) => (auth.kind === 'signed-in' ? auth.user.name : ''));
  const computer = useCapabilities().controlled?.name;
  const [name] = fullName.trim().split(/\s+/);
  return (
    <DropArea chatId={null} className="new-task-page">
      <div className="new-task-page-tools">
        <AgentSettingsPanel />
      </div>
      <div className="new-task-page-words">
        <h1>{name ? t('empty.greetingNamed', { name }) : t('empty.greeting')}</h1>
        <p>{computer ? t('peers.onComputer', { name: computer }) : t('empty.subtitle')}</p>
      </div>
      <ChatComposer autoFocus />
    </DropArea>
  );
}
