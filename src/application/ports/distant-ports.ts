/**
 * What the ports of a computer need that is not behind the window's own bridge: another one of the
 * user's, or the host of a page in a browser.
 */
import { z } from 'zod';
import { OFF_REMOTE_CONTROL } from '../../domain/computers/remote-control.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import {
  type RemoteConnectorInput,
  remoteConnectorInputSchema,
} from '../../domain/servers/server-connector-input.ts';
import {
  type AttachmentRef,
  attachmentBatch,
  collectAttachments,
  uploadBudget,
} from '../../shared/attachments.ts';
import { PORT_METHODS, type PortFamilies } from '../../shared/ports-api.ts';
import { messageOf } from '../../shared/unknown-values.ts';

/** Hosts may tell more of a file than we know. */
const uploadedSchema = z.array(
  z.looseObject({
    id: z.string(),
    name: z.string(),
    kind: z.enum(['file', 'image']),
    size: z.number(),
    preview: z.string().exactOptional(),
    path: z.string().nullable().exactOptional(),
  }),
);

/** Hands over one file after another. `assertActive` throws when the work must end. */
export function uploadFiles(
  files: readonly File[],
  upload: (file: File, name: string) => Promise<readonly AttachmentRef[]>,
  assertActive: () => void = () => {},
): Promise<readonly AttachmentRef[]> {
  const fits = uploadBudget();
  return collectAttachments(
    attachmentBatch(files),
    async file => (fits(file) ? upload(file, file.name || 'pasted.png') : []),
    {
      assertActive,
      onFailure: error => console.warn(`tarn: a file is not attached (${messageOf(error)})`),
    },
  );
}

/** What a host answers to an upload; `transport` begins the code of the failure. */
export function checkAttachmentList(answer: unknown, transport: string): readonly AttachmentRef[] {
  const { success, data } = uploadedSchema.safeParse(answer);
  if (!success) throw new VerdalError(`${transport}-invalid-answer`);
  return data;
}

interface ConnectorPort {
  configureConnector(
    connectionId: string,
    directory: string,
    input: RemoteConnectorInput,
  ): Promise<unknown>;
}

/** A token of its own goes as a header: the far side may be older than that field. */
export function wrapRemotePort<Port extends ConnectorPort>(port: Port): Port {
  return {
    ...port,
    async configureConnector(connectionId: string, directory: string, input: RemoteConnectorInput) {
      if (input.bearerToken === undefined) {
        return port.configureConnector(connectionId, directory, input);
      }
      const { bearerToken, headers, ...rest } = remoteConnectorInputSchema.parse(input);
      return port.configureConnector(connectionId, directory, {
        ...rest,
        headers: { ...headers, Authorization: `Bearer ${bearerToken}` },
      });
    },
  };
}

/** The remote control of a computer can't be driven from here. */
export function unavailableRemoteControl(): PortFamilies['remoteControl'] {
  const refuse = async () => {
    throw new VerdalError('remote-control-method-unavailable');
  };
  return {
    ...(Object.fromEntries(
      PORT_METHODS.remoteControl.map(method => [method, refuse]),
    ) as unknown as PortFamilies['remoteControl']),
    state: async () => OFF_REMOTE_CONTROL,
    outcomes: async () => [],
    audit: async () => [],
  };
}
