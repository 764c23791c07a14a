/** The places in the code that a stack names. What else stands in it can be anything, and stays here. */
import { pathToFileURL } from 'node:url';

export interface StackFrame {
  readonly function?: string;
  readonly filename: string;
  readonly lineno: number;
  readonly colno: number;
  /** Whether it is code of the application. */
  readonly in_app: boolean;
}

const FRAMES_MAX = 50;
const LINE =
  /^\s*at (?:(?:async )?(?<name>[^\s()][^()]*?) \()?(?<place>[^()]+):(?<line>\d+):(?<column>\d+)\)?$/;

/** The innermost call comes last, as the service wants it. */
export function stackFrames(stack: string, applicationFolder: string): readonly StackFrame[] {
  return stack
    .split('\n')
    .flatMap(line => frameOf(line, applicationFolder) ?? [])
    .slice(0, FRAMES_MAX)
    .toReversed();
}

function frameOf(line: string, applicationFolder: string): StackFrame | null {
  const found = LINE.exec(line)?.groups;
  if (!found) return null;
  const filename = ownPlace(found.place ?? '', applicationFolder);
  return {
    ...(found.name && { function: found.name }),
    filename,
    lineno: Number(found.line),
    colno: Number(found.column),
    in_app: filename.startsWith('app:///'),
  };
}

/** The same for every installation. Pages have an address of their own for their files. */
function ownPlace(place: string, applicationFolder: string): string {
  if (place.startsWith('node:')) return place;
  const url = URL.parse(place);
  if (url?.protocol === 'http:') return `app:///page${url.pathname}`;
  const [path, folder] =
    url?.protocol === 'file:'
      ? [url.pathname, pathToFileURL(applicationFolder).pathname]
      : [place, applicationFolder];
  const inside = path.split(`${folder}/`)[1];
  return inside === undefined ? 'elsewhere' : `app:///${inside}`;
}
