import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';

interface DownloadProjectButtonProps {
  /** One that works with the project: a server hands it out by its chats. */
  readonly chatId: string | undefined;
  readonly online: boolean;
}

/** Brings what agents have made on a server into a new folder of this computer. */
export function DownloadProjectButton({ chatId, online }: DownloadProjectButtonProps) {
  const t = useT();
  const { projects } = useApp();
  const { busy, run } = useAction({ exclusive: true });
  return (
    <Button
      variant="ghost"
      icon="download"
      busy={busy}
      disabled={chatId === undefined || !online}
      onClick={() => chatId !== undefined && run(() => projects.downloadProject(chatId))}
    >
      {t('project.home.download')}
    </Button>
  );
}
