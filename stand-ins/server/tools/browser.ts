/**
 * The browser of a server's agents, as far as it goes here: it fetches pages and reads their text. Its
 * engine runs it and speaks to it line by line. It sees no other file, so it imports none of ours.
 */
import { createInterface } from 'node:readline';

const PAGE_MAX = 20_000;

interface Call {
  readonly id?: number | string;
  readonly method: string;
  readonly params?: {
    readonly protocolVersion?: string;
    readonly arguments?: { readonly url?: string };
  };
}

const TOOL = {
  name: 'open',
  description: 'Opens a page of the web and reads its text.',
  inputSchema: {
    type: 'object',
    properties: { url: { type: 'string' } },
    required: ['url'],
  },
};

for await (const line of createInterface(process.stdin)) {
  const { id, method, params }: Call = JSON.parse(line);
  // Notifications want no answer.
  if (id === undefined) continue;
  const result = await answerTo(method, params);
  console.log(JSON.stringify({ jsonrpc: '2.0', id, result }));
}

async function answerTo(method: string, params: Call['params']): Promise<object> {
  switch (method) {
    case 'initialize':
      return {
        protocolVersion: params?.protocolVersion,
        capabilities: { tools: {} },
        serverInfo: { name: 'browser', version: '1' },
      };
    case 'tools/list':
      return { tools: [TOOL] };
    case 'tools/call':
      return readPage(params?.arguments?.url ?? '');
    default:
      return {};
  }
}

async function readPage(url: string): Promise<object> {
  try {
    const page = await (await fetch(url)).text();
    const text = page.replace(/<(script|style)[\s\S]*?<\/\1>|<[^>]*>/gi, ' ').replace(/\s+/g, ' ');
    return { content: [{ type: 'text', text: text.slice(0, PAGE_MAX) }] };
  } catch (error) {
    return { isError: true, content: [{ type: 'text', text: String(error) }] };
  }
}
