/*
 * Runs the dialog in which saved sections are read and changed without a network. Opening it
 * captures the access, reads the saved replies and creates one Opening, which holds the state of
 * that visit; clicks and outbox events then change it or ask for another drawing. Each drawing is
 * built detached from the page, one group for each saved reply, and takes the place of the shown
 * one only if it is still the latest and the visit still holds. Closing aborts the visit's signal,
 * runs the registered releases and drops the Opening.
 */
import type { CityRecord } from "../../../contracts/city";
import type { Host } from "../../../contracts/host";
import type { OperationRead } from "../../../contracts/offline-operations";
import { actingProfile } from "../../../lib/acting-profile";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint, paintText } from "../../../lib/dom/paint";
import { formatAmount, formatNumber } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { asRecord, asText } from "../../../lib/parse";
import { buttonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createModal } from "../../../lib/screen/modal";
import type { Section } from "./desk";
import { inOrder, labelOf, showSection } from "./domains";
import { addLine } from "./domains/listing";
import { engine } from "./form/proposal";
import { deskOf, type Opening } from "./opening";
import { pageControls } from "./pages";
import { createProposals } from "./proposals";
import { beginVisit, captureAccess, leaveFor } from "./saved-dialog";

const JOURNAL_PAGE = 50;
/** Leases that belong to no city. */
const WIDE_LEASES = ["", "personal", "common", "global", "all"];

/** The other dialogs that work without a network. */
const NEIGHBOURS: Readonly<Record<string, { label: string; open(): unknown } | undefined>> = {
  tasks: { label: "Задачи", open: () => globalThis.TarkelOfflineResources?.open("tasks") },
  documents: { label: "Файлы документов", open: () => globalThis.TarkelOfflineResources?.open("documents") },
  security: { label: "Доступ и безопасность", open: async () => (await globals.securityOffline())?.open() },
  exports: { label: "Файлы экспорта", open: () => globals.openSavedExports() },
};

/**
 * City and read-only mark come from the lease inside the reply. Only a literal true makes a
 * section read-only, and a read without askedAt counts as asked at 0.
 */
function sectionOf({ domain = "", path, value, askedAt = 0, expiresAt }: OperationRead): Section {
  const { city, readOnly } = asRecord(value.offlineOperations);
  return { domain, path, value, city: asText(city), isReadOnly: readOnly === true, askedAt, expiresAt };
}

export function createWorkspace(host: Host) {
  const { offlineWorkspace, offlineSections, offlineNeighbours, offlineStatus, offlineContent, offlineProposals } =
    findElements({
      offlineWorkspace: "dialog",
      offlineSections: "element",
      offlineNeighbours: "element",
      offlineStatus: "element",
      offlineContent: "element",
      offlineProposals: "element",
    });
  /** The cabinet knows one city, by the profile. */
  function cities(): readonly CityRecord[] {
    const { city: code, city_title: title, currency_code } = actingProfile() ?? {};
    // The host's list wins. The city of the profile stands in when that list is empty, and without
    // a code in the profile the empty list is returned as it is.
    return host.state.cities.length || !code ? host.state.cities : [{ code, title, currency_code }];
  }
  const cityOf = (code: string) => cities().find((city) => city.code === code);
  const cityTitle = (code: string) => cityOf(code)?.title || code;
  function sumIn(code: string, units: number): string {
    const currency = cityOf(code)?.currency_code;
    // Without a known currency the number is shown bare, not under a guessed sign.
    return currency ? formatAmount(units, currency, "ru-RU") : formatNumber(units);
  }
  const message = (text: string) => void paintText(offlineStatus, text);
  const modal = createModal(host, offlineWorkspace, { backdrop: false, closed });
  const showProposals = createProposals(host, offlineProposals);
  let opening: Opening | undefined;

  // splice(0) empties the list before the first call, so nothing is let go twice when a redraw is
  // followed by the closing.
  function release({ releases }: Opening): void {
    for (const letGo of releases.splice(0)) letGo();
  }

  /** Drafts stay on the device. */
  function closed(): void {
    // With no visit under way there is nothing to abort or release, so a repeated call does no
    // harm.
    if (!opening) return;
    opening.life.abort();
    release(opening);
    opening = undefined;
    offlineContent.replaceChildren();
  }

  function showNavigation(rows: readonly OperationRead[], chosen: string): void {
    // A Set keeps the order of first appearance, so the pills follow the order of the saved reads.
    const domains = [...new Set(rows.map(({ domain = "" }) => domain))];
    const choices = domains.map((domain) => ({ value: domain, label: labelOf(domain) }));
    paint(offlineSections, pillsHtml({ label: "Раздел", mark: "data-section", chosen, choices }));
    // On a phone the pills are one row that scrolls.
    const [row, pill] = [offlineSections.firstElementChild, offlineSections.querySelector('[aria-pressed="true"]')];
    if (!row || !pill) return;
    const [{ left, width }, place] = [row.getBoundingClientRect(), pill.getBoundingClientRect()];
    // Brings the middle of the chosen pill to the middle of the row. With a row at 0 that is 300
    // wide and a pill at 400 that is 100 wide, 400 + 50 - 0 - 150 adds 300, and the pill's centre
    // moves from 450 to 150.
    row.scrollLeft += place.left + place.width / 2 - left - width / 2;
  }

  function showNeighbours(): void {
    const buttons = Object.entries(NEIGHBOURS).map(([key, neighbour]) =>
      buttonHtml({
        label: neighbour?.label ?? "",
        icon: "chevron-right",
        kind: "quiet",
        marks: { "data-neighbour": key },
      }),
    );
    paint(offlineNeighbours, html`${buttons}`);
  }

  function addGroup(content: Element, { savedAt }: OperationRead, { city }: Section): HTMLElement {
    const place = WIDE_LEASES.includes(city) ? "" : cityTitle(city);
    const group = Object.assign(document.createElement("section"), { className: "stack" });
    const moment = new Date(savedAt).toLocaleString("ru-RU");
    // The caption must stay a single element: render takes a group with just one child for a group
    // that has shown nothing.
    group.innerHTML =
      html`<p class="caption"><span>Сохранено</span> ${typed([moment, place].filter(Boolean).join(" · "))}</p>`.markup;
    content.append(group);
    return group;
  }

  /** Some reads that carry a lease belong to no section. */
  async function savedSections(): Promise<OperationRead[]> {
    return (await engine().snapshots()).filter(({ domain }) => domain);
  }

  /** Another section, or another page of a list, is read from its beginning. */
  function bringBack(content: Element, asked: Opening): void {
    // Read once and cleared, so that a redraw for another reason leaves the scroll position alone.
    const { turned } = asked;
    asked.turned = undefined;
    if (turned === undefined) return;
    const start = content.querySelector(`[data-list="${CSS.escape(turned)}"]`) ?? content;
    if (start.getBoundingClientRect().top < offlineSections.getBoundingClientRect().bottom) start.scrollIntoView();
  }

  /** Draws the chosen section beside the shown one, and puts it in its place when it is whole. */
  async function render(asked: Opening): Promise<void> {
    // Each call takes the next number. If drawing 1 is still waiting when drawing 2 begins, the
    // counter says 2, isWanted turns false for the first and it stops at its next check.
    asked.drawing += 1;
    const { drawing, domain, journalOffset } = asked;
    const isWanted = () => asked.current() && drawing === asked.drawing;
    const rows = await savedSections();
    if (!isWanted()) return;
    showNavigation(rows, domain);
    // What the previous drawing registered goes before the new sections can register their own.
    release(asked);
    asked.waiting.clear();

    const journal = { offset: journalOffset, limit: JOURNAL_PAGE, index: 0, count: 0, hasMore: false };
    const desk = deskOf(asked, journal);
    const content = Object.assign(document.createElement("div"), { className: "stack" });
    content.innerHTML = html`<header class="toolbar">
      <h3 class="title">${labelOf(domain)}</h3>
      <button class="btn btn-quiet" type="button" aria-label="Обновить сохранённый раздел" data-redraw>${icon("refresh-cw")}<span>Обновить сохранённый раздел</span></button>
    </header>`.markup;
    const sections = inOrder(domain, rows);
    for (const row of sections) {
      // Once a section reports rows beyond this page, the remaining ones are not drawn at all.
      if (journal.hasMore) break;
      const section = sectionOf(row);
      // One section after another, since they share `seen` and the journal's counters: drawn in
      // parallel, an older copy of a record could come before the newest.
      await showSection(domain)(addGroup(content, row, section), section, desk);
      if (!isWanted()) return;
    }
    // A page past the first keeps its controls even when it has no rows, or there would be no way
    // back from it.
    if (domain === "history" && (journal.count || journal.offset)) {
      pageControls(content, { ...journal, key: domain }, (direction) => {
        asked.journalOffset = Math.max(0, journal.offset + direction * JOURNAL_PAGE);
        asked.turned = "";
        asked.render();
      });
    }
    // Some sections consist of forms alone, and not everybody gets any.
    const groups = [...content.querySelectorAll(":scope > section")];
    const bare = groups.filter(({ childElementCount }) => childElementCount === 1);
    const isBare = bare.length === groups.length;
    // Beside filled groups all the bare ones go. When every group is bare, the first stays, so
    // that its caption still says when the section was saved: of three, two are removed. Without
    // groups isBare is true as well, which is why the next line also asks for sections.
    for (const group of isBare ? bare.slice(1) : bare) group.remove();
    if (isBare && sections.length) addLine(content, "Без связи здесь нечего менять");
    if (!sections.length) {
      const empty = emptyHtml({ icon: "cloud-off", title: "Сначала откройте этот раздел с интернетом." });
      content.insertAdjacentHTML("beforeend", empty.markup);
    }
    await Promise.all(desk.building);
    // Asked again because opened forms may have taken long to build, and from here on the shown
    // content is replaced.
    if (!isWanted()) return;
    globalThis.TarkelIcons?.hydrate(content);
    offlineContent.replaceChildren(content);
    bringBack(content, asked);
    message(
      navigator.onLine
        ? "Подключение есть · очередь ожидает проверки сервера"
        : "Оффлайн · изменения сохраняются на устройстве",
    );
    await showProposals(asked);
  }

  function clicked(event: Event): void {
    const { section, redraw, neighbour = "" } = closest(event, "button")?.dataset ?? {};
    if (!opening) return;
    // A newly chosen section starts at its first journal page, and `turned` makes the drawing
    // return to the top of the content.
    if (section !== undefined) Object.assign(opening, { domain: section, journalOffset: 0, turned: "" });
    // The person has asked for a fresh look, so sections already read anew may be read once more.
    if (redraw !== undefined) opening.reread.clear();
    if (section !== undefined || redraw !== undefined) opening.render();
    const open = NEIGHBOURS[neighbour]?.open;
    if (open) void leaveFor(opening, open, "Этот раздел сейчас недоступен");
  }

  function begin(domain: string, holds: () => boolean): Opening {
    const visit = beginVisit(offlineWorkspace, holds, modal.close);
    const begun: Opening = {
      ...visit,
      scope: globalThis.TarkelOfflineResources?.scope() ?? "",
      cityTitle,
      cities,
      sumIn,
      message,
      render: () => void render(begun),
      // Redraws the queue alone, which leaves the section and whatever is being typed in it
      // untouched.
      queueChanged: () => void (begun.current() && showProposals(begun)),
      close: modal.close,
      domain,
      drawing: 0,
      journalOffset: 0,
      pageOffsets: new Map(),
      releases: [],
      waiting: new Map(),
      opened: new Set(),
      reread: new Set(),
    };
    // These listeners hang on the visit, not on the host: closing aborts them, otherwise each
    // opening would add another set.
    const { signal } = visit.life;
    addEventListener("tarkel:offline-actions-outbox-changed", begun.queueChanged, { signal });
    addEventListener("tarkel:offline-operations-updated", begun.queueChanged, { signal });
    addEventListener("offline", () => message("Оффлайн · изменения сохраняются на устройстве"), { signal });
    addEventListener(
      "online",
      () => {
        message("Подключение восстановлено · проверяем очередь");
        begun.queueChanged();
      },
      { signal },
    );
    return begun;
  }

  offlineWorkspace.addEventListener("click", clicked, { signal: host.signal });

  return {
    close: modal.close,
    async open(): Promise<boolean> {
      modal.close();
      // Captured before the wait and asked after it, so that access that changed during the read
      // prevents the opening.
      const holds = captureAccess();
      const rows = await savedSections();
      const [first] = rows;
      if (!first || !holds()) return false;
      // A double tap has opened it meanwhile.
      modal.close();
      opening = begin(first.domain ?? "", holds);
      // Kept apart from `opening`, which may be cleared or replaced while the drawing waits. The
      // answer is therefore about this visit, and false if it ended meanwhile.
      const begun = opening;
      // What leads elsewhere stands where it will stay: the section beneath it is drawn once it is whole.
      showNavigation(rows, begun.domain);
      showNeighbours();
      modal.open();
      await render(begun);
      return begun.current();
    },
  };
}
