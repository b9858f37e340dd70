import type { Host } from "../../../contracts/host";

/** What the card shows under its form. */
export interface CardSection {
  /** At each opening, and when a new card has got its id. Nothing for a card without one, and when the dialog closes. */
  attach(employee: { id: string; city: string } | undefined): void;
}

/** Each section puts its own element into `place`, which stands outside the form. */
export function createSections(_host: Host, _place: HTMLElement): CardSection[] {
  return [];
}
