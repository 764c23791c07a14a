import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TabBounds } from '../../../src/shared/web-tabs.ts';
import { followPlace } from './follow-place.ts';
import './placed-page.css';

interface PlacedPageProps {
  readonly label: string;
  /** Shows the page there, or with null nowhere. */
  readonly place: (bounds: TabBounds | null) => void;
  /** What the page shows now, as the address of a picture. */
  readonly picture: () => Promise<string | null>;
}

/** Room for a page that the main process draws. While it has to step aside, a picture stands for it. */
export function PlacedPage({ label, place, picture }: PlacedPageProps) {
  const element = useRef<HTMLElement>(null);
  const [still, setStill] = useState<string | null>(null);
  const put = useEffectEvent(place);
  const takePicture = useEffectEvent(picture);

  useEffect(() => {
    if (!element.current) return;
    /** Counts the changes: a picture that comes late is of no use. */
    let change = 0;
    let wasCovered = false;
    const stop = followPlace(element.current, async ({ bounds, covered }) => {
      const now = ++change;
      if (!covered) {
        put(bounds);
        // The last picture stays behind the page until that is drawn again.
        if (!wasCovered) setStill(null);
      }
      wasCovered = covered;
      if (!covered) return;
      const taken = await takePicture().catch(() => null);
      if (now !== change) return;
      setStill(taken);
      put(null);
    });
    return () => {
      change = -1;
      stop();
      put(null);
    };
  }, []);

  return (
    <section ref={element} aria-label={label} className="placed-page">
      {still && <img src={still} alt="" />}
    </section>
  );
}
