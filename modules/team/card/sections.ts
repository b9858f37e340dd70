import type { Host } from "../../../contracts/host";
import { createHistorySection } from "../history/panel";

/** What the card shows under its form. */
export interface CardSection {
  /** At each opening, and when a new card has got its id. Nothing for a card without one, and when the dialog closes. */
  attach(employee: { id: string; city: string } | undefined): void;
}

/** Each section puts its own element into `place`, which stands outside the form. */
export function createSections(host: Host, place: HTMLElement): CardSection[] {
  return [createHistorySection(host, place)];
}
