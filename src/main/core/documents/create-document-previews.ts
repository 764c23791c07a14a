import type { DocumentPreviews } from '../../services/documents/preview/document-previews.ts';
import type { DocumentToolkit } from '../../services/documents/toolkit.ts';
import { log } from '../../services/log/log.ts';
import type { Previews } from '../../services/previews/previews.ts';
import { OnDemand } from '../on-demand.ts';

interface PreviewNeeds {
  readonly documents: OnDemand<DocumentToolkit>;
  readonly previews: Previews;
}

export function createDocumentPreviews({
  documents,
  previews,
}: PreviewNeeds): OnDemand<DocumentPreviews> {
  return new OnDemand(async () => {
    const { DocumentPreviews: Service } = await import(
      '../../services/documents/preview/document-previews.ts'
    );
    const toolkit = await documents.load();
    await looksForKit(toolkit);
    return new Service({
      toolkit,
      serve: (folder, name) => previews.openTrusted(folder, name),
      log,
    });
  });
}

/** A kit that an earlier run has left is taken into use at once: nobody needs to be told to wait. */
async function looksForKit(toolkit: DocumentToolkit): Promise<void> {
  if (toolkit.status().kind !== 'absent') return;
  await new Promise<void>(resolve => {
    const stop = toolkit.subscribe(() => {
      stop();
      resolve();
    });
    toolkit.ensure().catch(() => {});
  });
}
