/** Control characters, which draw as nothing, and those that turn the order of what follows. */
const UNSEEN = /(?![\n\t])[\p{Cc}\u202A-\u202E\u2066-\u2069]/gu;

/** Spells out the signs by which a command or a file's name could read as another one. */
export function withVisibleSigns(text: string): string {
  return text.replace(UNSEEN, sign => {
    const code = sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0');
    return `‹U+${code}›`;
  });
}
