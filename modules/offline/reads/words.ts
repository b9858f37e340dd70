/**
 * Splits at whitespace; a blank list matches null, giving an empty set.
 */
export function words(list: string): ReadonlySet<string> {
  return new Set(list.match(/\S+/g));
}
