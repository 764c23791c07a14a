import { answerWith, mayConnect } from './routes.ts';
import { WebHost, type WebHostOptions } from './web-host.ts';

/** From now on a browser on this computer can open the application at the host's address. */
export async function startWebHost(options: WebHostOptions): Promise<WebHost> {
  const host = await WebHost.open(options);
  host.server.answerWith((request, response) => void answerWith(host, request, response));
  host.server.upgradeWith((request, socket, head) => {
    if (mayConnect(host, request)) host.links.accept(request, socket, head);
    else socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
  });
  return host;
}
