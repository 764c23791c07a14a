import { useRef } from 'react';
import { useT } from '../../app/use-t.ts';
import { useTypedText } from './use-typed-text.ts';
import './demo-terminal.css';

/** An ornament: a request to the router, and its answer as it arrives. */
export function DemoTerminal() {
  const t = useT();
  const box = useRef<HTMLDivElement>(null);
  const command = [
    'curl $TARN_URL/v1/chat/completions \\',
    '  -H "Authorization: Bearer $TARN_KEY" \\',
    `  -d '{"model": "deepseek-chat", "stream": true,`,
    `       "messages": [{"role": "user",`,
    `         "content": "${t('auth.demo.prompt')}"}]}'`,
  ].join('\n');
  const output = [
    `data: {"delta": "${t('auth.demo.reply1')}"}`,
    `data: {"delta": "${t('auth.demo.reply2')}"}`,
    'data: {"usage": {"prompt_tokens": 9, "completion_tokens": 11},',
    '       "cost": "0.000184"}',
    'data: [DONE]',
  ].join('\n');
  const { typed, typing } = useTypedText(output, box);
  return (
    <div ref={box} className="demo-terminal" aria-hidden="true">
      <div className="demo-terminal-bar">
        <i />
        <i />
        <i />
        terminal
        <span>{t('auth.demo.tag')}</span>
      </div>
      <pre className="demo-terminal-command">{command}</pre>
      <div className="demo-terminal-output">
        <pre>{output}</pre>
        <pre>
          {typed}
          {typing && <span className="demo-terminal-caret" />}
        </pre>
      </div>
    </div>
  );
}
