/** How much of its model's memory a chat fills, and the way to make room. */
import { contextMeter } from '../../../src/application/composer/chat-spending.ts';
import { compactCount } from '../../../src/application/texts/formats.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { type SettingPopoverProps, TaskPopover } from '../../tasks/task-popover.tsx';
import { SpendingFacts } from './spending-facts.tsx';
import './context-popover.css';

interface ContextPopoverProps extends Omit<SettingPopoverProps, 'settings'> {
  readonly chatId: string;
  readonly used: number | null;
  readonly limit: number | undefined;
  readonly busy: boolean;
}

export function ContextPopover({ chatId, used, limit, busy, ...popover }: ContextPopoverProps) {
  const t = useT();
  const { chats } = useApp();
  const { share, nearlyFull } = contextMeter(used, limit, t);
  const percent = share === null ? null : Math.round(share * 100);
  const count = (tokens: number | null | undefined) =>
    tokens ? compactCount(tokens, t.language) : '—';
  return (
    <TaskPopover {...popover} label={t('context.title')} align="end" titled>
      {percent !== null && (
        // biome-ignore lint/a11y/useSemanticElements: a meter can't be drawn as ours are
        <div
          role="meter"
          aria-label={t('context.title')}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent}
          className={classNames('context-meter', nearlyFull && 'is-warning')}
        >
          {/* The first words would not be seen. */}
          <span style={{ width: `${Math.max(2, percent)}%` }} />
        </div>
      )}
      <SpendingFacts
        facts={[
          { name: t('context.used'), value: count(used) },
          { name: t('context.limit'), value: count(limit) },
        ]}
      />
      <div className="context-popover-foot">
        <Button
          icon="layers"
          disabled={busy || used === null}
          onClick={() => {
            popover.onClose();
            void chats.compact(chatId);
          }}
        >
          {t('context.compact')}
        </Button>
      </div>
    </TaskPopover>
  );
}
