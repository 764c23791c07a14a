/** A browser without windows has a clipboard of its own. What a guest is to paste is copied there first. */
import { singleFlight } from '../../../shared/single-flight.ts';
import { copyContent } from '../../page/copy-content.ts';
import type { CopiedContent } from '../../page/guest-messages.ts';
import type { ProtocolSession } from '../protocol-connection.ts';

export class GuestClipboard {
  readonly #helper: () => Promise<ProtocolSession>;

  constructor(openHelper: () => Promise<ProtocolSession>) {
    this.#helper = singleFlight(openHelper);
  }

  async put(content: CopiedContent): Promise<void> {
    const helper = await this.#helper();
    // Only a page that believes to have the focus may copy.
    await helper.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await helper.send('Runtime.evaluate', {
      expression: `(${copyContent})(${JSON.stringify(content)})`,
      userGesture: true,
    });
  }
}
