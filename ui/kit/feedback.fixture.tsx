/** A failure in a region whose notices go elsewhere, and a text to copy with a clipboard of the test's. */
import { createRoot } from 'react-dom/client';
import { Callout, CalloutHostContext, type CalloutNotice } from './callout.tsx';
import { useCopy } from './copy-text.ts';
import { FadeText } from './fade-text.tsx';

const sent: string[] = [];
const writes: PromiseWithResolvers<void>[] = [];
const send = ({ key }: CalloutNotice) => sent.push(key);

Object.defineProperty(navigator, 'clipboard', {
  value: {
    writeText() {
      const write = Promise.withResolvers<void>();
      writes.push(write);
      return write.promise;
    },
  },
});

function Copy({ text }: { readonly text: string }) {
  const { state, copy } = useCopy(text);
  return (
    <button type="button" onClick={() => void copy()}>
      {state}
    </button>
  );
}

const root = createRoot(document.getElementById('root') as HTMLElement);
const show = (text: string) =>
  root.render(
    <>
      <CalloutHostContext value={send}>
        <Callout tone="err" title="Failed" actions={<i>retry</i>}>
          <b>{text}</b>
        </Callout>
        <Callout tone="warn">beware</Callout>
      </CalloutHostContext>
      <Copy text={text} />
      {[false, true].map(defer => (
        <div key={String(defer)} style={{ width: 100 }}>
          {[101, 102].map(width => (
            <FadeText key={width} deferMeasurement={defer}>
              <span style={{ display: 'inline-block', width }}>{width}</span>
            </FadeText>
          ))}
        </div>
      ))}
    </>,
  );
show('one');
Object.assign(window, { sent, writes, show });
