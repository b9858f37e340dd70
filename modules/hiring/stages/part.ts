// The city's leads and interviews as one list, from the first call to the first shift.
import type { InterviewRecord, LeadRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { formatShortDate } from "../../../lib/domain/dates";
import { formatPhone } from "../../../lib/domain/phone";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { boardHtml, groupHeadHtml } from "../../../lib/screen/look/board";
import { buttonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { pageOf, pagerHtml } from "../../../lib/screen/look/pager";
import type { Hiring, Part } from "../context";
import {
  type Candidate,
  candidateRowHtml,
  keyOf,
  matchesQuery,
  nameHtml,
  nobodyHtml,
  reachLinksHtml,
  STATUSES,
} from "../recruiting/candidate";
import "./stages.css";

/**
 * "hired" is not among the card statuses; it is added here so that stageOf can return it and still
 * find a label and a tone.
 */
const LOOKS = { ...STATUSES, hired: { label: "Оформлен", tone: "good" } } as const;
/**
 * This order does three jobs: it sorts the candidates, orders the groups on the board and orders
 * the buttons. A stage left out would sort to the front and have no group.
 */
const STAGES = [
  ...(["new", "callback", "no_answer", "scheduled", "planned", "confirmed", "completed", "hired"] as const),
  ...(["no_show", "cancelled", "refused"] as const),
];
const PAGE_SIZE = 60;

/**
 * An interview linked to an employee counts as hired whatever its status says.
 */
function stageOf({ kind, card }: Candidate): keyof typeof LOOKS {
  return kind === "interview" && card.employeeId ? "hired" : card.status;
}

/** A booked lead stands in the list once, as its interview. */
function candidatesOf(leads: readonly LeadRecord[], interviews: readonly InterviewRecord[]): Candidate[] {
  // Only leads marked "scheduled" are checked against this set; one whose interview is not in the
  // list stays visible as a lead.
  const booked = new Set(interviews.map(({ leadId }) => leadId));
  return [
    ...leads
      .filter(({ id, status }) => status !== "scheduled" || !booked.has(id))
      .map((card) => ({ kind: "lead" as const, card })),
    ...interviews.map((card) => ({ kind: "interview" as const, card })),
  ].sort((a, b) => STAGES.indexOf(stageOf(a)) - STAGES.indexOf(stageOf(b)));
}

function rowHtml(record: Candidate): Html {
  const { kind, card } = record;
  const key = keyOf(record);
  const phone = formatPhone(card.phone);
  // A lead's callbackAt is one string, split at the space into date and time, while an interview
  // has them in two fields. A lead with no callback yields no date, and its cell stays empty.
  const [date, time] = kind === "lead" ? (card.callbackAt?.split(" ") ?? []) : [card.scheduledDate, card.time];
  const book =
    kind === "lead" &&
    buttonHtml({ label: "Записать", isSmall: true, marks: { "data-stage-book": key, "data-requires-write": true } });
  return candidateRowHtml(card, {
    key,
    name: [nameHtml(card), phone, date && formatShortDate(date)],
    facts: dotted([phone, card.telegram].filter(Boolean)),
    cells: [date && `${formatShortDate(date)} ${time}`, reachLinksHtml(card), book],
    opens: { "data-stage-open": key },
  });
}

export function createStages(hiring: Hiring): Part {
  const { hiringPage, hiringStages, hiringStageSearch } = findElements({
    hiringPage: "element",
    hiringStages: "element",
    hiringStageSearch: "input",
  });
  let view = { stage: "all", page: 1 };
  // Built anew at each call from whatever has been read; a list that has not arrived counts as
  // empty.
  const candidates = () => candidatesOf(hiring.leads.data?.leads ?? [], hiring.interviews.data?.interviews ?? []);
  const candidateOf = (key: string) => candidates().find((record) => keyOf(record) === key);

  // The search narrows the list first, the counts are taken from that, and the chosen stage and
  // the page are applied last. The numbers on the buttons therefore follow the search but not the
  // chosen stage.
  function listHtml(): Html {
    const found = candidates().filter((record) => matchesQuery(record, hiringStageSearch.value));
    const countIn = (stage: string) => found.filter((record) => stageOf(record) === stage).length;
    const page = pageOf(
      view.stage === "all" ? found : found.filter((record) => stageOf(record) === view.stage),
      view.page,
      PAGE_SIZE,
    );
    // Rows come from the current page, but the heading counts the whole stage. With 70 new
    // candidates, page one shows 60 of them under a heading of 70, and page two repeats the
    // heading over the other 10 before the next stages begin.
    const groups = STAGES.map((stage) => {
      const rows = page.items.filter((record) => stageOf(record) === stage).map(rowHtml);
      const { label, tone } = LOOKS[stage];
      return rows.length > 0 && [groupHeadHtml({ key: stage, name: label, tone, note: countIn(stage) }), rows];
    });
    // Stages with nobody in them get no button, except the chosen one: it stays at 0, so the
    // person can see what the list is narrowed to.
    const stages = STAGES.filter((stage) => stage === view.stage || countIn(stage) > 0);
    const choices = [
      { value: "all", label: "Все", count: found.length },
      ...stages.map((stage) => ({ value: stage, label: LOOKS[stage].label, count: countIn(stage) })),
    ];
    return html`${pillsHtml({ label: "Этап", mark: "data-stage", chosen: view.stage, choices })}${boardHtml({
      label: "Кандидаты",
      columns: "7rem 7rem 6rem",
      rows: page.total > 0 ? groups : nobodyHtml(candidates()),
      foot: pagerHtml(page, "Страницы кандидатов"),
    })}`;
  }

  // One of the two reads is enough to draw the list; until then the place stays empty, so that it
  // does not claim there is nobody.
  const paint = () => void patch(hiringStages, hiring.leads.data || hiring.interviews.data ? listHtml() : html``);

  // The page goes back to 1 unless the change names one, since the old number may lie beyond the
  // end of a newly narrowed list.
  function show(change: Partial<typeof view>): void {
    view = { ...view, page: 1, ...change };
    paint();
  }

  // The record is looked up by key at the time of the click, so the dialog gets the data as last
  // read. If it has left the list meanwhile, nothing opens.
  function openCard(key: string): unknown {
    const record = candidateOf(key);
    if (record?.kind === "interview") return globals.openInterviewEditDialog?.(record.card);
    return record && globals.openLeadDialog?.(record.card);
  }

  // The lead is passed as a conversion, which ties the new interview to it. A key that belongs to
  // an interview does nothing.
  function book(key: string): unknown {
    const record = candidateOf(key);
    return record?.kind === "lead" && globals.openInterviewDialog?.({ conversion: record.card });
  }

  const add = (kind = "lead") => (kind === "lead" ? globals.openLeadDialog?.() : globals.openInterviewDialog?.());
  bindActions(hiring.host, hiringPage, {
    click: {
      stage: (stage) => show({ stage }),
      // The page arrives from the markup as text, while the view keeps a number.
      page: (page) => show({ page: Number(page) }),
      "stage-open": openCard,
      "stage-book": book,
      "stage-add": add,
    },
    input: { "stage-search": () => show({}) },
  });

  return {
    routes: ["hiring"],
    paint,
    // Clears the search and the view without drawing; the list changes on the page at the next
    // paint.
    reset() {
      hiringStageSearch.value = "";
      view = { stage: "all", page: 1 };
    },
  };
}
