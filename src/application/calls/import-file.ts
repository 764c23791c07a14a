/** A file that the user picked or dropped, read piece by piece: it can be an hour of video. */
export interface ImportFile {
  readonly name: string;
  /** The media type; may be empty. */
  readonly type: string;
  readonly size: number;
  /** The bytes from `start` up to, not including, `end`. */
  readRange(start: number, end: number): Promise<Uint8Array>;
}

export function importFileOf(file: File): ImportFile {
  return {
    name: file.name,
    type: file.type,
    size: file.size,
    readRange: async (start, end) => new Uint8Array(await file.slice(start, end).arrayBuffer()),
  };
}
