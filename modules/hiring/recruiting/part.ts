// «Найм по городам»: the meetings and the calls of all of a person's cities in one place.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { noteMoved } from "../../../lib/dom/not-taken";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { tabsHtml } from "../../../lib/screen/look/controls";
import { bindFoldMenus } from "../../../lib/screen/look/fold-menu";
import { createRead } from "../../../lib/screen/read";
import type { Hiring, Part } from "../context";
import { CITY_CLOSED, canWriteIn } from "../rights";
import { reportWrite } from "../writes";
import { type Candidate, keyOf, markedText } from "./candidate";
import { contentHtml, MARKS, type View } from "./markup";
import { inCity, parseWorkspace, WORKSPACE_FAILED } from "./workspace";

const TABS = [
  { value: "today", label: "Сегодня" },
  { value: "cities", label: "Города" },
  { value: "candidates", label: "Кандидаты" },
  { value: "results", label: "Результаты" },
];
/**
 * The keys are field names of View. They are also written into the search box's mark, and the
 * input handler uses that mark as the name of the field to set.
 */
const SEARCHES = {
  cityQuery: { label: "Найти город", hint: "Название города" },
  candidateQuery: { label: "Найти кандидата", hint: "Имя, телефон, Telegram, источник или статус" },
};
const READ_LIMIT_MS = 8000;
/**
 * A redraw without a read, so that clocks and time-dependent buttons move on while nobody touches
 * the screen.
 */
const CLOCK_MS = 30_000;

/**
 * Holds one read over all cities and one view state. A choice on the screen changes the view
 * through show(), which draws again from the data at hand; actions on a candidate run through
 * locked(), and every path ends in render(). City and search are therefore applied while drawing,
 * never in the request.
 */
export function createRecruiting(hiring: Hiring): Part {
  const { host } = hiring;
  const elements = findElements({
    recruitingPage: "element",
    recruitingControls: "fieldset",
    recruitingTabs: "element",
    recruitingFilters: "element",
    recruitingStatus: "element",
    recruitingContent: "element",
  });
  const view: View = { tab: "cities", city: "", cityQuery: "", candidateQuery: "", day: "today", page: 1 };
  /** Stays until the next action: the live refresh must not wipe it before it is read. */
  let actionProblem = "";
  // Clearing the id 0 does nothing, so close() may run before the first open().
  let clock = 0;
  // This and granted() are functions so that each use sees the current rights and cities, not
  // those at creation.
  const isAllowed = () => globals.canUseRecruiting();
  const granted = () => host.state.cities.map(({ code }) => code);
  const read = createRead(host, {
    // Without the right or without cities there is no address to read.
    url: () => (isAllowed() && granted().length > 0 ? "/api/recruiting/workspace?city=all" : undefined),
    // The cities are taken when the reply is parsed; a city outside them makes the parser throw.
    parse: (reply) => parseWorkspace(reply, granted()),
    onNews: render,
    limitMs: READ_LIMIT_MS,
    failure: WORKSPACE_FAILED,
  });

  // The order is the rule: missing rights come first, then a refused read, even if older data is
  // held, then missing data. An action's problem outranks the notice about stale data.
  function statusText(): string {
    const { failure, hasData } = read.status;
    if (!isAllowed()) return "Сводка недоступна для этого профиля.";
    if (granted().length === 0) return "Нет доступных городов.";
    if (failure?.status === 401 || failure?.status === 403) return "Доступ изменился. Перезагрузите страницу.";
    if (!hasData) return failure ? WORKSPACE_FAILED : "Загружаем данные по городам…";
    return actionProblem || (failure ? "Не удалось обновить. Показаны последние полученные данные." : "");
  }

  function filtersHtml() {
    // False on the other two tabs, which leaves the search field out of the markup.
    const query = view.tab === "cities" ? "cityQuery" : view.tab === "candidates" && "candidateQuery";
    // Before the first data this is undefined, and the list offers just the entry for all cities.
    const options = read.data?.cities.map(
      ({ code, title }) =>
        html`<option value="${code}"${marksHtml({ selected: code === view.city })}>${title}</option>`,
    );
    // Whoever looks for a candidate begins with their name.
    const searchFolds = query === "cityQuery" && !view.cityQuery;
    return html`<label class="${classes("field", !view.city && "folds")}"><span class="field-label">Город</span>
        <select class="input" aria-label="Город найма" data-recruiting-city><option value="">Все доступные города</option>${options}</select>
      </label>
      ${
        query &&
        html`<label class="${classes("field", searchFolds && "folds")}" data-key="${query}" data-recruiting-search-wrap><span class="field-label">${SEARCHES[query].label}</span>
          <input class="input" type="search" autocomplete="off" placeholder="${SEARCHES[query].hint}" value="${view[query]}" data-recruiting-search="${query}">
        </label>`
      }`;
  }

  function render(): void {
    const { data } = read;
    // A chosen city that is absent from the data would leave every list empty, so the choice falls
    // back to all. The same happens while there is no data.
    if (!data?.cities.some(({ code }) => code === view.city)) view.city = "";
    elements.recruitingTabs.hidden = elements.recruitingFilters.hidden = !isAllowed();
    patch(
      elements.recruitingTabs,
      tabsHtml({ label: "Разделы найма", mark: "data-rco-tab", chosen: view.tab, choices: TABS }),
    );
    patch(elements.recruitingFilters, filtersHtml());
    // The filters stay unfolded where they are the main tool or where one is narrowing the list,
    // so that an active filter is not hidden.
    const isInSight = view.tab === "candidates" || view.city !== "" || (view.tab === "cities" && view.cityQuery !== "");
    elements.recruitingFilters.classList.toggle("folds", !isInSight);
    paintText(elements.recruitingStatus, statusText());
    // Once the right is gone the content is emptied, even if data is still held.
    patch(elements.recruitingContent, isAllowed() ? contentHtml(data && inCity(data, view.city), view) : html``);
  }

  function show(change: Partial<View>): void {
    // The change is applied last: a new tab or search starts at page 1, while turnPage's own
    // number overrides that 1.
    Object.assign(view, { page: 1 }, change);
    render();
  }

  /** One action at a time. The row holds the focus meanwhile, since a locked button would drop it. */
  async function locked(control: HTMLElement, action: () => Promise<unknown>): Promise<void> {
    // Looked up before the action, while the pressed control still stands in its row.
    const row = control.closest("article");
    row?.focus({ preventScroll: true });
    actionProblem = "";
    elements.recruitingControls.disabled = true;
    // Errors end here, so the unlocking below runs whether the action succeeds or throws.
    try {
      await action();
    } catch (error) {
      console.error("[recruiting] action failed", error);
      actionProblem = "Действие не подтверждено. Обновите данные и повторите.";
    }
    elements.recruitingControls.disabled = false;
    // Without a row the focus may have dropped to the body. It goes back to the control then, but
    // is not taken from something the user has focused meanwhile.
    if (!row && document.activeElement === document.body) control.focus({ preventScroll: true });
    render();
    // «Пришёл» comes where «Подтвердить» was pressed.
    noteMoved(elements.recruitingContent);
  }

  // Selecting a city takes time, and the user may leave the screen during it. The route is
  // therefore checked after the wait, and false stops the write or the jump.
  async function enterCityOf({ card }: Candidate): Promise<boolean> {
    const isThere = card.cityCode === host.city.code() || (await host.city.select(card.cityCode));
    return isThere && hiring.route() === "recruiting";
  }

  async function mark(record: Candidate, wanted: string | undefined): Promise<void> {
    // The wanted status comes from a data attribute, so it counts only if MARKS lists it.
    const status = MARKS.find((each) => each.status === wanted)?.status;
    if (record.kind !== "interview" || !status) return;
    // Checked before entering the city, so a refusal does not move the user there.
    if (!canWriteIn(host, record.card.cityCode)) return host.toast(CITY_CLOSED, "error");
    if (!(await enterCityOf(record))) return;
    const sending = hiring.writes.saveInterviewWorkflow(record.card, { status });
    // An unconfirmed write does not throw here. The text set now is drawn by the render() at the
    // end of locked().
    if (!reportWrite(host, await sending, markedText(record.card, status)))
      actionProblem = "Изменение не подтверждено. Обновите сводку и проверьте карточку.";
  }

  async function openInList(record: Candidate): Promise<void> {
    // The kind gives the route: "lead" opens "leads", "interview" opens "interviews".
    if (await enterCityOf(record)) await host.reveal(`${record.kind}s`, { kind: record.kind, id: record.card.id });
  }

  function act(action: string, control: HTMLElement): unknown {
    const { dataset } = control;
    if (action === "refresh") return locked(control, () => read.reload());
    // Searched in the full data, not in the list on screen. A key that is no longer there finds no
    // record, and without a city mark either the press does nothing.
    const record = read.data?.records.find((each) => keyOf(each) === dataset.candidate);
    if (record) return locked(control, () => (action === "mark" ? mark(record, dataset.status) : openInList(record)));
    const city = read.data?.cities.find(({ code }) => code === dataset.city);
    if (!city) return undefined;
    if (action === "list") return show({ city: city.code, tab: "today", day: dataset.scope ?? "today" });
    // The dialogs open without locking the controls, and are handed the pressed button as the
    // place for the focus to return to.
    const place = { cityCode: city.code, returnFocus: control };
    if (action === "lead") return globals.openLeadDialog?.(undefined, place);
    // What remains is "record". The date offered is the city's own today, not the device's.
    return globals.openInterviewDialog?.({ ...place, scheduledDate: city.today });
  }

  function turnPage(page: string): void {
    show({ page: Number(page) });
    elements.recruitingContent.scrollIntoView({ block: "start" });
  }

  // These names must match the data attributes that the markup writes; a rename on one side leaves
  // the control dead.
  bindActions(host, elements.recruitingPage, {
    click: {
      "rco-action": act,
      "rco-tab": (tab) => show({ tab }),
      "rco-day": (day) => show({ day }),
      "rco-page": turnPage,
    },
    change: { "recruiting-city": (_, { value }) => show({ city: value }) },
    input: { "recruiting-search": (query, { value }) => show({ [query]: value }) },
  });
  bindFoldMenus(elements.recruitingContent, host.signal);
  const close = () => clearInterval(clock);
  host.signal.addEventListener("abort", close);

  return {
    routes: ["recruiting"],
    open(visit) {
      // Opening twice would otherwise leave the earlier timer running with nobody to clear it.
      close();
      // A hidden tab skips the redraw but keeps its timer.
      clock = window.setInterval(() => document.hidden || render(), CLOCK_MS);
      actionProblem = "";
      return read.load(visit);
    },
    // Without a context it follows a write, and a read that left before that must not be joined.
    refresh: (context) => (context ? read.refresh(context) : read.reload()),
    // The locked fieldset doubles as the sign that an action is under way.
    isEditing: () => elements.recruitingControls.disabled,
    close,
  };
}
