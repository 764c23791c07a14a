import type { TextKey } from '../../../../src/application/texts/catalogue.ts';
import { errorMessageText } from '../../../../src/application/texts/error-texts.ts';
import type { OptimisticResourceState } from '../../../app/use-optimistic-resource.ts';
import { useT } from '../../../app/use-t.ts';
import { RetryCallout } from '../../../chats/retry-callout.tsx';
import { Spinner } from '../../../kit/spinner.tsx';

interface LoadStatusProps {
  readonly resource: OptimisticResourceState<unknown>;
  readonly label: TextKey;
}

/** That a list is still on its way, or why it didn't come. */
export function LoadStatus({ resource, label }: LoadStatusProps) {
  const t = useT();
  const { value, error, loading, refresh } = resource;
  if (error !== null) {
    return (
      // It is shown as the error.
      <RetryCallout retry={() => void refresh().catch(() => {})}>
        {errorMessageText(t, error)}
      </RetryCallout>
    );
  }
  if (!loading || value !== null) return null;
  return (
    <p className="server-hint server-status" role="status">
      <Spinner />
      {t(label)}
    </p>
  );
}
