/** A choice that somebody made with one press, in words, and the one that a colleague has made meanwhile. */
interface Choice {
  /** Whose record it is. */
  name: string;
  own: string | undefined;
  /** Nothing unless theirs is new. */
  theirs: string | undefined;
  message: string;
}

/** Names both, or nobody would know whose stands and whether their own is still wanted. */
export function refusedChoiceText({ name, own, theirs, message }: Choice): string {
  if (!own) return `${name}: ${message}`;
  return theirs
    ? `${name}: коллега поставил «${theirs}», а «${own}» не сохранено`
    : `${name}: «${own}» не сохранено. ${message}`;
}
