/*
 * Reads the open city's leads and interviews and tells how fresh and how whole they are.
 * `createLists` gives each kind its parser, and `createList` wraps it in a read over
 * `hiringTransport`, which can answer with a saved or a prepared copy. The read's status goes to
 * the notices on the page, its news to `repaint`. `presentIn` refreshes such a list to learn
 * whether a card is still in it.
 */
import type { HiringCard, HiringList, HiringPreparation, InterviewRecord, LeadRecord } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, mapValues } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import { type ReadStatus, showReadNotice } from "../../../lib/screen/read-notice";
import { type NameSource, parseInterview, parseLead } from "./records";
import { hiringTransport } from "./transport";

interface List {
  /** Only the active records of these dates are here: never the whole list. */
  preparation: HiringPreparation | undefined;
}

export interface LeadList extends List {
  /** Newest first. */
  leads: LeadRecord[];
  /**
   * Taken from the reply and not counted from `leads`.
   */
  counts: Record<string, number>;
}

export interface InterviewList extends List {
  /** By date and time. */
  interviews: InterviewRecord[];
}

const FAILURES = { leads: "Не удалось загрузить лидов", interviews: "Не удалось загрузить собеседования" };
/**
 * Used only for leads, and only while earlier data is still there; interviews keep their one
 * failure text.
 */
const LEADS_KEPT = "Не удалось обновить лидов — показаны прежние данные";

/**
 * A reply without `offlinePreparation` gives undefined, which the notes below read as a list that
 * is not partial.
 */
function preparationOf({ offlinePreparation }: Reply): HiringPreparation | undefined {
  if (!offlinePreparation) return undefined;
  const { from, to, total, preparedCount } = asRecord(offlinePreparation);
  const counts = { total: asNumber(total), preparedCount: asNumber(preparedCount) };
  return { from: asText(from), to: asText(to), ...counts, complete: false };
}

function savedNoteHtml(savedAt: number, part: HiringPreparation | undefined) {
  return html`<p class="read-notice hiring-offline-cache-note" role="status">${icon("cloud-off")}<span>
    <span>Оффлайн · данные сохранены</span> <time>${new Date(savedAt).toLocaleString("ru-RU")}</time>
    ${part && html`· <span>${`только активные ${part.from}–${part.to} · ${part.preparedCount} из ${part.total} · список неполный`}</span>`}
  </span></p>`;
}

/** The words of the interviews' badge. */
export function interviewSyncState({ status, data }: Read<InterviewList>): string {
  // The order matters: a running read hides an earlier failure, and a partial copy is named before
  // the question whether the data was saved at all.
  if (status.isWaitedFor) return "Обновление…";
  if (status.failure) return "Нет связи";
  if (data?.preparation) return `Оффлайн · активные ${data.preparation.from}–${data.preparation.to} · частично`;
  return status.savedAt === undefined ? "Своя база" : "Оффлайн · сохранённая база";
}

function createList<Data extends List>(
  host: Host,
  kind: HiringList,
  parse: (reply: Reply) => Data,
  repaint: () => void,
): Read<Data> {
  // Looked up once, so the notices must be in the document before the list is created.
  const notices = [...document.querySelectorAll(`[data-hiring-notice="${kind}"]`)];

  function showStatus(status: ReadStatus): void {
    const { failure, hasData, savedAt } = status;
    const title = kind === "leads" && hasData ? LEADS_KEPT : FAILURES[kind];
    for (const notice of notices) {
      showReadNotice(notice, status, { title, lines: 4, retry: () => read.reload() });
      // Painted after `showReadNotice`, so that a saved copy read without a failure ends up with
      // its own note about age and completeness.
      if (savedAt !== undefined && !failure) paint(notice, savedNoteHtml(savedAt, read.data?.preparation));
    }
  }

  const read: Read<Data> = createRead(
    { capture: host.capture, transport: hiringTransport(host) },
    {
      url: () => (host.city.code() ? withQuery(`/api/${kind}`, { city: host.city.code() }) : undefined),
      parse(reply) {
        const city = host.city.code();
        // A reply that names another city is refused, as it may have been asked for before a
        // switch; one that names none passes. A missing array is an error too, or it would look
        // like an empty list.
        if ((reply.city ?? city) !== city || !Array.isArray(reply[kind])) throw new Error(FAILURES[kind]);
        return parse(reply);
      },
      onStatus: showStatus,
      onNews: repaint,
      paintsOnOpening: true,
      failure: FAILURES[kind],
    },
  );
  return read;
}

export function createLists(host: Host, repaint: () => void, nameSource?: NameSource) {
  const parseLeads = (reply: Reply): LeadList => ({
    leads: asRecords(reply.leads).map((row) => parseLead(row, nameSource)),
    counts: mapValues(reply.counts, asNumber),
    preparation: preparationOf(reply),
  });
  const parseInterviews = (reply: Reply): InterviewList => ({
    interviews: asRecords(reply.interviews).map((row) => parseInterview(row, nameSource)),
    preparation: preparationOf(reply),
  });
  return {
    leads: createList(host, "leads", parseLeads, repaint),
    interviews: createList(host, "interviews", parseInterviews, repaint),
  };
}

export async function presentIn<Data extends List, Card extends HiringCard>(
  { city }: Pick<Host, "city">,
  list: Read<Data>,
  cardsOf: (data: Data) => readonly Card[],
  { id, cityCode }: Card,
): Promise<Card | "gone" | undefined> {
  // Undefined means that nothing can be said: the card is of another city, or the refresh brought
  // no answer. Only a refreshed list may call a card "gone", so the refresh has to come before the
  // search.
  if (cityCode !== city.code() || !(await list.refresh()) || !list.data) return undefined;
  return cardsOf(list.data).find((card) => card.id === id) ?? "gone";
}
