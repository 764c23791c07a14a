/** The branches of a folder's repository, and the ways to go from one to another. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { BranchList } from '../../src/domain/git/repository-changes.ts';
import { portErrorCode } from '../../src/domain/ports/port-errors.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';

export interface Branches {
  /** Null where the folder is no repository of its own. */
  readonly list: BranchList | null;
  /** Git refuses the folder because another user owns it. */
  readonly distrusted: boolean;
  readonly switching: boolean;
  switchTo(branch: string): Promise<void>;
  /** Answers what went wrong, or null. */
  create(name: string, base: string | null): Promise<string | null>;
}

export function useBranches(folder: string): Branches {
  const t = useT();
  const app = useApp();
  const status = useStore(({ chats, activeChatId }) => {
    return chats.find(({ id }) => id === activeChatId)?.status;
  });
  const [list, setList] = useState<BranchList | null>(null);
  const [distrusted, setDistrusted] = useState(false);
  const [switching, setSwitching] = useState(false);
  /** Only the newest answer is shown: an older one may tell of the branch before the last switch. */
  const latest = useRef(0);

  const show = useCallback((branches: BranchList | null) => {
    latest.current += 1;
    setList(branches);
  }, []);

  const load = useCallback(async () => {
    latest.current += 1;
    const asked = latest.current;
    try {
      const branches = await app.ports.workspace.branches(folder);
      if (asked !== latest.current) return;
      setList(branches);
      setDistrusted(false);
    } catch (error) {
      if (asked !== latest.current) return;
      setList(null);
      setDistrusted(portErrorCode(error) === 'git-dubious-ownership');
    }
  }, [app, folder]);

  // Whoever worked in the folder meanwhile may have changed its branch: the agent, or the user.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the chat's status counts
  useEffect(() => {
    load();
    window.addEventListener('focus', load);
    return () => {
      latest.current += 1;
      window.removeEventListener('focus', load);
    };
  }, [load, status]);

  return {
    list,
    distrusted,
    switching,
    async switchTo(branch) {
      if (switching || branch === list?.current) return;
      setSwitching(true);
      try {
        show(await app.ports.workspace.checkout(folder, branch));
        app.toasts.toastKey('git.branch.switched', 'info', { branch });
      } catch (error) {
        const reason = errorMessageText(t, error);
        app.toasts.toast(`${t('git.branch.switchFailed')}: ${reason}`, 'error');
      } finally {
        setSwitching(false);
      }
    },
    async create(name, base) {
      try {
        show(await app.ports.workspace.createBranch(folder, name, base));
        app.toasts.toastKey('git.branch.switched', 'info', { branch: name });
        return null;
      } catch (error) {
        return `${t('git.branch.createFailed')}: ${errorMessageText(t, error)}`;
      }
    },
  };
}
