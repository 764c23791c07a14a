/** Fireworks of signs of code. A new `key` fires them again from the start. */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { FIREWORKS_DATA } from './fireworks-data.ts';
import './fireworks.css';

const { bursts, particles, riseTime } = FIREWORKS_DATA;
/** A thing has to stand where it starts before it can be sent off. */
const PLACED_S = 0.04;

interface Size {
  readonly width: number;
  readonly height: number;
}

export function Fireworks() {
  const area = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  useLayoutEffect(() => {
    if (!area.current) return;
    const { offsetWidth: width, offsetHeight: height } = area.current;
    setSize({ width, height });
  }, []);
  return (
    <div ref={area} className="fireworks" aria-hidden="true">
      {size.width > 0 && bursts.map(({ at }, index) => <Burst key={at} index={index} {...size} />)}
    </div>
  );
}

function Burst({ index, width, height }: Size & { readonly index: number }) {
  const burst = bursts[index];
  const at = burst?.at ?? 0;
  const rocket = useFlight(at);
  const stars = useFlight(at + riseTime);
  if (!burst) return null;
  const top = Math.round(burst.y * height);
  const place: CSSProperties = { left: Math.round(burst.x * width), top };
  const [colour] = burst.colours;
  return (
    <div className="firework" style={place}>
      <span
        className="firework-rocket"
        data-flight={rocket}
        style={{ color: colour, '--rise': `${Math.round(height - burst.y * height)}px` }}
      >
        |
      </span>
      {particles.map(
        ({ burst: own, dx, dy, rot, glyph, colour, size, fall, dur }, number) =>
          own === index && (
            <span
              key={number}
              className="firework-star"
              data-flight={stars}
              style={{
                color: colour,
                fontSize: size,
                '--end': `translate(${dx}px, ${dy}px) rotate(${rot}deg)`,
                '--fall': `${fall}px`,
                '--time': `${dur}s`,
              }}
            >
              <span>{glyph}</span>
            </span>
          ),
      )}
    </div>
  );
}

/** 0 before the given second, 1 when it stands at its start, 2 when it flies. */
function useFlight(startsAt: number): 0 | 1 | 2 {
  const [flight, setFlight] = useState<0 | 1 | 2>(0);
  useEffect(() => {
    const placed = setTimeout(() => setFlight(1), startsAt * 1000);
    const sent = setTimeout(() => setFlight(2), (startsAt + PLACED_S) * 1000);
    return () => {
      clearTimeout(placed);
      clearTimeout(sent);
    };
  }, [startsAt]);
  return flight;
}
