/** Edits the language servers and formatters of a chat, or of those to come. */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import {
  isFilled,
  isKindFull,
  isNameTaken,
  type ProgramForm,
  withProgram,
} from '../../src/application/language-tools/own-programs.ts';
import {
  DEFAULT_LANGUAGE_TOOLS,
  languageDownloadPolicy,
  sameLanguageTools,
} from '../../src/domain/language-tools/language-tools.ts';
import type { LanguageTools, TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { Disclosure } from '../kit/disclosure.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { FoundLanguages } from './found-languages.tsx';
import { NewProgram } from './new-program.tsx';
import { OwnPrograms } from './own-programs.tsx';
import { AutoDownloadSwitch } from './tool-switches.tsx';
import './language-tools-editor.css';

const EMPTY_FORM: ProgramForm = { kind: 'servers', name: '', files: '', command: '' };

interface LanguageToolsEditorProps {
  readonly value: LanguageTools | undefined;
  /** Of the task that the tools are for. */
  readonly settings?: TaskSettings;
  readonly chatId?: string | null;
  /** On a server, which has its own. */
  readonly remote?: boolean;
  readonly onSave: (tools: LanguageTools) => void;
  readonly onClose: () => void;
}

export function LanguageToolsEditor(props: LanguageToolsEditorProps) {
  const { value = DEFAULT_LANGUAGE_TOOLS, settings, chatId = null, remote = false } = props;
  const { onSave, onClose } = props;
  const t = useT();
  const [tools, setTools] = useState(value);
  const [form, setForm] = useState(EMPTY_FORM);
  const [refusals, setRefusals] = useState(0);
  const own = useRef<HTMLDivElement>(null);
  const result = isFilled(form) ? withProgram(tools, form) : tools;
  const count = tools.servers.length + tools.formatters.length;
  const isFull = isKindFull(tools, form.kind);
  const isTaken = isNameTaken(tools, form);

  useLayoutEffect(() => {
    if (refusals === 0) return;
    const find = (css: string) => own.current?.querySelector<HTMLElement>(css);
    // What is wrong with the whole program goes before a name that is taken.
    const problem = find('.new-program > [role="alert"]');
    if (!problem) find('[aria-invalid="true"]')?.focus();
    (problem ?? find('[role="alert"]'))?.scrollIntoView({ block: 'nearest' });
  }, [refusals]);

  const save = () => {
    if (!result) {
      setRefusals(refusals + 1);
      return;
    }
    onSave(result);
    onClose();
  };
  const problem = (): ReactNode => {
    if (isFull) return t('languageTools.capacity', { count: tools[form.kind].length });
    return refusals > 0 && !result && !isTaken && t('languageTools.pendingInvalid');
  };
  const restarts = chatId !== null && !sameLanguageTools(result ?? tools, value);

  return (
    <Dialog
      open
      title={t('languageTools.title')}
      description={t(chatId === null ? 'languageTools.subtitleDefaults' : 'languageTools.subtitle')}
      onClose={onClose}
      footer={
        <>
          {restarts && <p className="language-tools-note">{t('languageTools.restart')}</p>}
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button variant="primary" onClick={save}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <div className="language-tools">
        {remote ? (
          <Callout>{t('languageTools.remote')}</Callout>
        ) : (
          <>
            <AutoDownloadSwitch tools={tools} onChange={setTools} />
            {chatId !== null && (
              <FoundLanguages
                chatId={chatId}
                lacksNetwork={
                  settings !== undefined &&
                  languageDownloadPolicy({ ...settings, languageTools: tools }) === 'no-network'
                }
              />
            )}
          </>
        )}
        <div ref={own}>
          {/* What a refused save is about has to be seen. */}
          <Disclosure
            key={refusals}
            openAtFirst={count > 0 || refusals > 0}
            title={`${t('languageTools.custom')} · ${t('languageTools.customCount', { n: count })}`}
          >
            <OwnPrograms tools={tools} onChange={setTools} />
            <NewProgram
              form={form}
              onChange={setForm}
              nameTaken={isTaken}
              problem={problem()}
              onAdd={
                isFilled(form) && result
                  ? () => {
                      setTools(result);
                      setForm({ ...EMPTY_FORM, kind: form.kind });
                    }
                  : null
              }
            />
          </Disclosure>
        </div>
      </div>
    </Dialog>
  );
}
