import type { DecadeNumber } from "../../../contracts/summary";
import type { HtmlValue } from "../../../lib/dom/html";
import type { Part, Summary } from "../context";

export interface Targets extends Part {
  /** 0 while there is none. */
  planOf(decade: DecadeNumber): number;
  /** «План» with the administrator's field, or with the amount. */
  planHtml(decade: DecadeNumber): HtmlValue;
}

export function createTargets(_summary: Summary): Targets {
  return { planOf: () => 0, planHtml: () => "—" };
}
