import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import type { Part, Summary } from "../context";
import type { Day } from "../month/model";

export interface Notes extends Part {
  /** The day's note field, for either view. It saves itself. */
  fieldHtml(day: Day, label: string, className?: string): Html;
  settle(): Promise<boolean>;
}

export function createNotes(_summary: Summary): Notes {
  return { fieldHtml: (day) => html`${day.comment}`, settle: async () => true };
}
