import { PassThrough, type Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { cutText } from '../../../../shared/plain-text.ts';

const SERVER_ERROR_HEAD_LENGTH = 4096;

/** Hands a stream on, and keeps how it began. `ended` settles when the source has no more. */
export function teeHead(source: Readable, maximum = SERVER_ERROR_HEAD_LENGTH) {
  const stream = new PassThrough();
  let head = '';
  source.on('data', chunk => {
    if (head.length < maximum) head = cutText(head + chunk, maximum);
  });
  source.pipe(stream);
  // A source that breaks off doesn't end what it is piped to.
  const ended = finished(source).then(
    () => {},
    () => void stream.end(),
  );
  return { stream, ended, head: () => head };
}
