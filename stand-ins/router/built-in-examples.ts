/** Tasks that show more of the application than a text file does. The README names them. */

/** A tool may carry the name of its server before its own. */
interface ExampleCall {
  readonly tool: 'write' | 'bash' | 'server_start' | 'ui_show' | 'ui_send_file';
  readonly input: Readonly<Record<string, unknown>>;
}

export interface Example {
  readonly start: string;
  readonly calls: readonly ExampleCall[];
  readonly done: string;
  readonly makesDocument?: boolean;
}

interface ExampleWords {
  readonly pageStart: string;
  readonly pageDone: string;
  readonly pageTitle: string;
  readonly count: string;
  readonly letterStart: string;
  readonly letterStep: string;
  readonly letterDone: string;
  readonly letterFile: string;
  readonly letter: string;
}

const ENGLISH: ExampleWords = {
  pageStart: 'I write the page and a small server for it. Before that one starts, you are asked.',
  pageDone: 'Done: the page is open beside our chat.',
  pageTitle: 'Apples',
  count: 'One more',
  letterStart: 'I write the letter as a Word document.',
  letterStep: 'Makes letter.docx',
  letterDone: 'Done: open the letter to see its page.',
  letterFile: 'letter.docx',
  letter: 'Dear reader, this letter was written by an agent.',
};

const RUSSIAN: ExampleWords = {
  pageStart: 'Пишу страницу и маленький сервер для неё. Прежде чем он запустится, вас спросят.',
  pageDone: 'Готово: страница открыта рядом с чатом.',
  pageTitle: 'Яблоки',
  count: 'Ещё одно',
  letterStart: 'Пишу письмо как документ Word.',
  letterStep: 'Создаёт письмо.docx',
  letterDone: 'Готово: откройте письмо, чтобы увидеть его страницу.',
  letterFile: 'письмо.docx',
  letter: 'Дорогой читатель, это письмо написал агент.',
};

const PAGE = /\bweb ?page\b|веб-страниц/i;
const LETTER = /\bletter\b.*\bword\b|письмо.*\bword\b/i;
const PORT = 8642;

/** Undefined for any other task. `quoted` is what the user wants written. */
export function exampleFor(task: string, quoted: string | undefined): Example | undefined {
  const words = /[а-яё]/i.test(task) ? RUSSIAN : ENGLISH;
  if (PAGE.test(task)) return webPage(words);
  return LETTER.test(task) ? letter(words, quoted ?? words.letter) : undefined;
}

function webPage({ pageStart, pageDone, pageTitle, count }: ExampleWords): Example {
  const server = { name: 'web', command: 'node', args: ['serve.js'], port: PORT };
  const page = `<!doctype html>
<meta charset="utf-8">
<title>${pageTitle}</title>
<style>
  body { font: 18px/1.5 system-ui; margin: 12vh 1em; text-align: center; background: #fdf6ec }
  i { display: inline-block; width: 3em; height: 3em; margin: .3em; border-radius: 50%; background: #c0392b }
  button { font: inherit; padding: .4em 1.2em }
</style>
<h1>${pageTitle}</h1>
<p id="apples"><i></i><i></i><i></i></p>
<button onclick="apples.append(document.createElement('i'))">${count}</button>
`;
  const serve = `const { createReadStream } = require('node:fs');
const { createServer } = require('node:http');

createServer((_, answer) => createReadStream('index.html').pipe(answer)).listen(${PORT});
`;
  return {
    start: pageStart,
    calls: [
      write('index.html', page),
      write('serve.js', serve),
      write('.tarn/launch.json', `${JSON.stringify({ version: 1, servers: [server] }, null, 2)}\n`),
      { tool: 'server_start', input: { name: server.name } },
      { tool: 'ui_show', input: { pane: 'browser', server: server.name } },
    ],
    done: pageDone,
  };
}

function write(filePath: string, content: string): ExampleCall {
  return { tool: 'write', input: { filePath, content } };
}

/** The first document waits for its tools, which the application still prepares. */
function letter(
  { letterStart, letterStep, letterDone, letterFile }: ExampleWords,
  text: string,
): Example {
  const command = `for _ in $(seq 90); do tarn-python -c 'import docx' 2>/dev/null && break; sleep 1; done
tarn-python - <<'END'
import docx
letter = docx.Document()
letter.add_paragraph(${JSON.stringify(text)})
letter.save(${JSON.stringify(letterFile)})
END`;
  return {
    start: letterStart,
    calls: [
      { tool: 'bash', input: { command, description: letterStep } },
      { tool: 'ui_send_file', input: { path: letterFile } },
    ],
    done: letterDone,
    makesDocument: true,
  };
}
