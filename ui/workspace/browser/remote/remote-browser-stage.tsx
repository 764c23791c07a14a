import { type MouseEvent, useRef } from 'react';
import {
  framePoint,
  remoteBrowserKey,
  wheelDelta,
} from '../../../../src/application/browser/remote-browser-input.ts';
import type { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { viewIdentity } from '../../../../src/domain/browser/remote-browser.ts';
import { VerdalError } from '../../../../src/domain/ports/port-errors.ts';
import { useT } from '../../../app/use-t.ts';
import { PaneEmpty } from '../../../kit/empty-state.tsx';
import { useDelayedFlag } from '../../../kit/loading-box.tsx';
import { Spinner } from '../../../kit/spinner.tsx';

const BUTTONS = ['left', 'middle', 'right'] as const;

interface RemoteBrowserStageProps {
  readonly link: RemoteBrowserLink;
  readonly interactive: boolean;
  readonly hidden: boolean;
  /** Told the address of the picture that has come up. */
  readonly onPicture: (src: string) => void;
}

/** The picture of the page, which is driven by what is done to it. */
export function RemoteBrowserStage(props: RemoteBrowserStageProps) {
  const { link, interactive, hidden, onPicture } = props;
  const t = useT();
  const stage = useRef<HTMLElement>(null);
  const { view, busy, loading } = link.get();
  const isSlow = useDelayedFlag(loading && !view);
  const isActingLong = useDelayedFlag(busy);
  const src = view && pictureOf(view);

  const click = (event: MouseEvent<HTMLImageElement>) => {
    event.preventDefault();
    const button = BUTTONS[event.button];
    if (!view || !interactive || !button) return;
    const box = event.currentTarget.getBoundingClientRect();
    const point = framePoint(box, view.viewport, event.clientX, event.clientY);
    if (!point) return;
    stage.current?.focus();
    void link.act({ kind: 'click', ...point, button });
  };
  return (
    <section
      ref={stage}
      className="remote-browser-stage"
      aria-label={t('remote.browser.viewport')}
      aria-busy={busy}
      // While something is done it keeps the focus that it has.
      tabIndex={interactive ? 0 : -1}
      hidden={hidden}
      onKeyDown={event => {
        const key = interactive ? remoteBrowserKey(event) : null;
        if (!key) return;
        event.preventDefault();
        event.stopPropagation();
        void link.act({ kind: 'key', key });
      }}
      onWheel={event => {
        event.stopPropagation();
        const deltaY = wheelDelta(event.deltaY);
        if (interactive && deltaY !== 0) void link.act({ kind: 'scroll', deltaY });
      }}
    >
      {view && src && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: keys have their own way to the page
        <img
          key={viewIdentity(view)}
          src={src}
          alt={view.title}
          draggable={false}
          onLoad={() => onPicture(src)}
          onError={() => link.fail(new VerdalError('remote-browser-unavailable'))}
          onClick={click}
          onAuxClick={event => event.button === 1 && click(event)}
          onContextMenu={click}
        />
      )}
      {isSlow && <PaneEmpty title={t('remote.loading.browser')} />}
      {!src && !loading && (
        <PaneEmpty
          icon="globe"
          title={t('remote.browser.empty')}
          hint={t('remote.browser.emptyHint')}
        />
      )}
      {isActingLong && (
        <div className="remote-browser-acting" role="status">
          <Spinner /> {t('remote.browser.acting')}
        </div>
      )}
    </section>
  );
}

export function pictureOf({
  image,
}: {
  readonly image: { readonly mime: string; readonly data: string } | null;
}): string | null {
  return image && `data:${image.mime};base64,${image.data}`;
}
