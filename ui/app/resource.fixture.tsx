/** A view that loads something for its inputs; the test gives the inputs and the answers. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { type ResourceOptions, useResource } from './use-resource.ts';

interface Load extends PromiseWithResolvers<string> {
  readonly input: string;
  readonly signal: AbortSignal;
}

const loads: Load[] = [];
let reload = () => {};

function View({ input, ...options }: ResourceOptions & { readonly input: string | null }) {
  const load = (signal: AbortSignal) => {
    const answer = Promise.withResolvers<string>();
    loads.push({ input: String(input), signal, ...answer });
    return answer.promise;
  };
  const resource = useResource(input === null ? null : load, [input], options);
  reload = resource.reload;
  const { value, error, loading } = resource;
  return <p>{[value, error && String(error), loading && 'loading'].filter(Boolean).join(', ')}</p>;
}

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  loads,
  reload: () => reload(),
  show: (props: Parameters<typeof View>[0]) => flushSync(() => root.render(<View {...props} />)),
  started: () => loads.map(({ input, signal }) => (signal.aborted ? `${input} given up` : input)),
});
