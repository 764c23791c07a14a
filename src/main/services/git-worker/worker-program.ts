/** The first file of each lane's thread. */
import { gitRpc } from './git-rpc.ts';
import { serveOperations } from './serve-operations.ts';

serveOperations(gitRpc);
