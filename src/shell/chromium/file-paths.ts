import type { ProtocolSession } from './protocol-connection.ts';

/** Where a file that waits in a bridge lies on disk; "" when only the page has it. */
export async function pathOfFile(
  session: ProtocolSession,
  context: number,
  id: number,
): Promise<string> {
  const { result } = await session.send('Runtime.callFunctionOn', {
    functionDeclaration: 'function(id) { return shellFile(id) }',
    executionContextId: context,
    arguments: [{ value: id }],
  });
  const { objectId } = result;
  if (objectId === undefined) return '';
  const { path } = await session.send('DOM.getFileInfo', { objectId });
  session.tell('Runtime.releaseObject', { objectId });
  return path;
}
