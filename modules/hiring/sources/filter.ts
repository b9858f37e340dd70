/*
 * Provides the row of buttons that narrows a list of candidates by source, together with the test
 * that applies the choice. The chosen code is a plain field which the surrounding code sets; the
 * test and the markup read it when they are called. Both rely on the badge's sorting, so a card is
 * filtered under the bucket its badge shows.
 */
import type { HiringCard, HiringList } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { LEAD_SOURCE_MAP } from "../../../lib/domain/staff-tables";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { sourceBucket } from "./badge";

/**
 * Apart from "all", the keys are the buckets that sourceBucket returns, and their order here is
 * the order of the buttons.
 */
const HIRE_SOURCE_FILTERS = {
  all: "Все",
  avito: "Avito",
  aggressive: "Агронабор",
  hh: LEAD_SOURCE_MAP.hh,
  other: "Другие",
  unknown: "Не указан",
};
const BAR_NAMES = { leads: "Фильтр по источнику лида", interviews: "Фильтр по источнику кандидата" };

export interface SourceFilter {
  /** "all" or a bucket. The frame hears the bar's buttons and repaints. */
  chosen: string;
  matches(card: HiringCard): boolean;
  /** Each button counts what it would show among these, which the other filters leave. */
  html(cards: readonly HiringCard[] | undefined): Html;
}

export function createSourceFilter(kind: HiringList): SourceFilter {
  // The test and the counts share this rule, so the number on a button is the number of cards it
  // would leave.
  const isIn = (code: string, card: HiringCard) => code === "all" || sourceBucket(card.attribution) === code;
  const filter: SourceFilter = {
    chosen: "all",
    // The choice is looked up at each call, so assigning filter.chosen takes effect without
    // building a new filter.
    matches: (card) => isIn(filter.chosen, card),
    // With no cards loaded the counts show a dash, which keeps "not known yet" apart from a real 0
    // for an empty list.
    html: (cards) =>
      html`<div class="hire-source-filters" data-hire-source-filters="${kind}">${pillsHtml({
        label: BAR_NAMES[kind],
        mark: "data-hire-source-filter",
        chosen: filter.chosen,
        choices: Object.entries(HIRE_SOURCE_FILTERS).map(([code, label]) => ({
          value: code,
          label: label ?? code,
          count: cards?.filter((card) => isIn(code, card)).length ?? "—",
          marks: { "data-hire-source-kind": kind },
        })),
      })}</div>`,
  };
  return filter;
}
