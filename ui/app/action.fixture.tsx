/** A view that says how its action stands; the test runs it and gives the answers. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from './app-context.tsx';
import { type Action, useAction } from './use-action.ts';

const app = await silentApp();
const answers: PromiseWithResolvers<void>[] = [];
const results: boolean[] = [];
const reported: string[] = [];
let run: Action['run'];

function View({ exclusive = false, reports = false }) {
  const action = useAction({ exclusive, ...(reports && { onError: text => reported.push(text) }) });
  run = action.run;
  return <p>{[action.busy && 'busy', action.error].filter(Boolean).join(', ')}</p>;
}

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  answers,
  results,
  reported,
  show: (props: Parameters<typeof View>[0]) =>
    flushSync(() =>
      root.render(
        <AppProvider value={{ app }}>
          <View {...props} />
        </AppProvider>,
      ),
    ),
  close: () => flushSync(() => root.render(null)),
  act: () => {
    const begin = () => {
      const answer = Promise.withResolvers<void>();
      answers.push(answer);
      return answer.promise;
    };
    run(begin).then(done => results.push(done));
  },
});
