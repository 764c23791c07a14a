/** Which of our two languages suits a system whose own is this BCP 47 tag. */
export function languageOfLocale(locale: string): 'ru' | 'en' {
  return /^ru(-|$)/i.test(locale) ? 'ru' : 'en';
}
