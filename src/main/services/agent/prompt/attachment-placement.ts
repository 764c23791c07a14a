/** Lets the agent of a chat read the files that the user attached. */
import { randomBytes } from 'node:crypto';
import path, { posix } from 'node:path';
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { attachmentFileName } from '../../attachments/attachment-file-name.ts';
import { imageMimeOf } from '../../attachments/image-type.ts';
import { readRegistered } from '../../attachments/registered-file.ts';
import { isInside } from '../../files/paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import { chatWorkspace } from './chat-workspace.ts';
import { copyThroughStdin } from './guest-files.ts';
import {
  type AttachmentParts,
  buildPromptParts,
  type InlineImage,
  type PromptAttachment,
} from './prompt-parts.ts';
import { writeInside } from './workspace-writes.ts';

const PROMPT_IMAGE_MAX_BYTES = 20 * 1024 * 1024;
const COPY_ID_BYTES = 9;

/** The directory is the chat's, as the engine sees it. No file that can't be given fails the others. */
export function attachmentParts(
  context: AgentContext,
  driver: SandboxDriver,
  directory: string,
  attachments: readonly PromptAttachment[],
  model: RouterModel | null,
): Promise<AttachmentParts> {
  const { log } = context.options;
  return buildPromptParts(attachments, model, async (attachment, inlineImages) => {
    const { name, size, kind } = attachment;
    const image =
      inlineImages && kind === 'image'
        ? await imageOf(attachment).catch(error => {
            log(`image ${name}: ${messageOf(error)}`);
            return null;
          })
        : null;
    const where = await placeAttachment(context, driver, directory, attachment).catch(error => {
      log(`attachment ${name}: ${messageOf(error)}`);
      return null;
    });
    return { name, size, where, image };
  });
}

/** Its name may lie about its type, and models refuse the whole conversation over a wrong one. */
async function imageOf(attachment: PromptAttachment): Promise<InlineImage | null> {
  const data = attachment.data ?? (await readRegistered(attachment, PROMPT_IMAGE_MAX_BYTES));
  const mime = data && imageMimeOf(data);
  return mime ? { mime, data } : null;
}

/** Gives the path at which the agent reads the file: its own where the agent sees it, else a copy's. */
async function placeAttachment(
  context: AgentContext,
  driver: SandboxDriver,
  directory: string,
  attachment: PromptAttachment,
): Promise<string> {
  const seen = driver.guestPath(attachment.path);
  if (seen !== null) return seen;
  const data = attachment.data ?? (await readRegistered(attachment));
  if (!data) throw new Error('attachment-changed-after-selection');
  const { join } = driver.capabilities.id === 'host' ? path : posix;
  const copyId = randomBytes(COPY_ID_BYTES).toString('hex');
  const name = attachmentFileName(attachment.name);
  const target = join(directory, 'attachments', copyId, name);
  const onHost = driver.hostPath(target);
  const { workRoot, log } = context.options;
  if (onHost !== null && (onHost !== target || isInside(onHost, workRoot))) {
    await writeInside(chatWorkspace(context, driver, 'attachments-staging'), onHost, data);
    return target;
  }
  try {
    await copyThroughStdin(driver, target, data);
  } catch (error) {
    log(`attachment ${attachment.name}: ${messageOf(error)}; retrying`);
    await copyThroughStdin(driver, target, data);
  }
  return target;
}
