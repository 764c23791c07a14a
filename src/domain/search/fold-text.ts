/** The form in which searches compare texts: people write "е" for "ё". */
export function foldText(text: string): string {
  return text.toLowerCase().replaceAll('ё', 'е');
}
