import { VerdalError } from './port-errors.ts';

/** What this version cannot do yet is refused by its name: nothing pretends to work. */
export function notAvailable(feature: string): VerdalError {
  return new VerdalError('feature-not-available', `${feature} is not available in this version`);
}
