// One panel: what is chosen on it, its read, and its cards' ways to the plan's editor and to the workday.
import type { DayPlanTarget, DayPlanUpdate } from "../../contracts/day-plan";
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { NetworkMount } from "../../contracts/network-today";
import { isAtWork } from "../../lib/dom/at-work";
import { patch } from "../../lib/dom/patch";
import { isIsoDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { confirmedReadBoundary, sameReadObservation } from "../../lib/net/read-boundary";
import { requestWeather } from "../../lib/net/weather";
import { bindActions } from "../../lib/screen/actions";
import { arrange, type Card, cardsOf, type Filter, isFuturePlan } from "./cities";
import { clockText } from "./format";
import type { Directory } from "./managers";
import type { PreviewDialog, PreviewOwner } from "./preview";
import { createNetworkRead, type RenewOptions } from "./reads";
import type { Network } from "./reply";
import { hasRole, type PanelView, panelHtml } from "./view/panel";
import type { Detail } from "./view/preview";
import { FORECAST_HOLDS_MS, type Forecast, weatherText } from "./weather";

const HOLDS_MS = 30_000;
const AFTER_SAVE_MS = 300;

interface HeldDetail extends Detail {
  observed?: Network;
  at: number;
}

const isFilter = (value: string): value is Filter => ["all", "action", "no-plan", "fill"].includes(value);

export function createSurface(
  host: Host,
  surface: NetworkMount["surface"],
  directory: Directory,
  preview: PreviewDialog,
) {
  const view: PanelView = { date: "", day: "today", role: "regional", manager: "", filter: "all", search: "" };
  let place: HTMLElement | undefined;
  let isSameVisit: StillCurrent = () => false;
  /** The manager whom the regional screen itself shows. */
  let parent: string | undefined;
  let title = "";
  let cards: Card[] = [];
  let order: string[] = [];
  let openKey = "";
  let isRenewing = false;
  /** Every city is shown although the list of managers has not come: it is still asked for. */
  let lacksManagers = false;
  let seen: Network | undefined;
  let afterSave: ReturnType<typeof setTimeout> | undefined;
  const details = new Map<string, HeldDetail>();
  const forecasts = new Map<string, Forecast>();
  const recent = new Map<string, { network: Network; at: number }>();

  const openCard = () => cards.find(({ key }) => key === openKey);

  function url(): string | undefined {
    if (!place?.isConnected) return undefined;
    const { date, manager, role, day } = view;
    return withQuery("/api/regional/network/today", {
      ...(date && { date }),
      ...(manager && { view_uid: manager }),
      role,
      projection: "plans",
      plan_day: date ? "today" : day,
    });
  }

  const read = createNetworkRead(host, {
    url,
    request: () => ({ ...view, detailCity: openCard()?.code ?? "" }),
    readAhead() {
      const held = recent.get(url() ?? "");
      return held && Date.now() - held.at < HOLDS_MS ? held.network : undefined;
    },
    changed: repaint,
  });

  function forget(): void {
    openKey = "";
    order = [];
    details.clear();
    preview.close(owner);
  }

  function admit(network: Network | undefined): void {
    seen = network;
    if (!network) {
      // Another choice, or a right that was withdrawn: then nothing of it may come back either.
      const status = read.status().failure?.status;
      if (status === 401 || status === 403) recent.clear();
      forget();
      return;
    }
    directory.learn(network.managers);
    recent.set(url() ?? "", { network, at: Date.now() });
    if (!network.detail) return;
    const { city, plan, error } = network.detail;
    const held = details.get(city);
    const isFailed = !plan;
    details.set(
      city,
      isFailed
        ? { ...held, at: 0, isPending: false, isStale: Boolean(held?.plan), error }
        : { plan, observed: network, at: Date.now() },
    );
  }

  /** Nothing moves under the pointer of somebody who is busy with the list. */
  function isHeld(): boolean {
    if (!place || openKey || isAtWork(place) || document.querySelector("dialog[open]")) return true;
    for (let element: Element | null = place; element; element = element.parentElement)
      if (element.scrollTop > 0) return true;
    return false;
  }

  function repaint(): void {
    if (!place?.isConnected) return;
    const network = read.data();
    if (network !== seen) admit(network);
    const found = network ? cardsOf(network.cities, network.selection) : [];
    const fresh = arrange(found, order, false);
    // Only a new order asks what the person is at: the browser lays the page out for the answer.
    if (String(fresh) !== String(order)) order = isHeld() ? arrange(found, order, true) : fresh;
    cards = order.flatMap((key) => found.find((card) => card.key === key) ?? []);
    if (openKey && !openCard()) preview.close(owner);
    patch(
      place,
      panelHtml({
        view,
        title: surface === "regional" ? title : "",
        managers: directory.known(),
        status: read.status(),
        code: read.refusalCode(),
        network,
        cards,
        openKey,
        isRenewing,
      }),
    );
    const card = openCard();
    if (!card || !network) return;
    const weather = weatherText(card, forecasts.get(card.code));
    preview.show(owner, { card, detail: details.get(card.code), weather, generatedAt: network.generatedAt });
  }

  function showEveryCity(): void {
    view.manager = "all";
    title = "Все руководители";
  }

  /** Whoever may choose sees every city at first. Asked before each read: the list may have failed the last time. */
  async function settleManager(): Promise<void> {
    if (view.manager && !lacksManagers) return;
    await directory.ready();
    lacksManagers &&= !directory.known();
    if (!view.manager && directory.known()?.canSelect) showEveryCity();
  }

  /** Without the list, it is the refusal that tells who may choose, and without a network the person's right. */
  async function readCities(caller?: RenewOptions): Promise<boolean> {
    const isFresh = await read.renew(caller);
    const mustChoose = () =>
      read.refusalCode() === "REGIONAL_SELECTION_REQUIRED" || (!read.data() && directory.isMissing());
    if (isFresh || view.manager || !mustChoose()) return isFresh;
    lacksManagers = true;
    showEveryCity();
    return read.renew(caller);
  }

  async function renew(): Promise<void> {
    isRenewing = true;
    repaint();
    await settleManager();
    await readCities();
    isRenewing = false;
    repaint();
  }

  /** Another day, date, role or manager: what is on screen belongs to the former one. */
  function choose(change: Partial<PanelView>): Promise<unknown> {
    Object.assign(view, change);
    forget();
    const result = readCities();
    repaint();
    return result;
  }

  async function readWeather({ code }: Card): Promise<void> {
    const held = forecasts.get(code);
    if (held && Date.now() - held.at <= FORECAST_HOLDS_MS) return;
    const report = await requestWeather(host.transport, code);
    forecasts.set(code, { report, at: Date.now() });
    repaint();
  }

  async function readDetail(isForced: boolean): Promise<void> {
    const card = openCard();
    if (!card?.plan) return;
    const held = details.get(card.code);
    const isFresh =
      held?.plan && !held.isStale && sameReadObservation(held.observed, seen) && Date.now() - held.at < HOLDS_MS;
    if (held?.isPending || (isFresh && !isForced)) return;
    const pending: HeldDetail = { ...held, at: 0, isPending: true, isStale: Boolean(held?.plan), error: undefined };
    details.set(card.code, pending);
    repaint();
    await read.renew();
    if (details.get(card.code) !== pending) return;
    const error = read.status().failure?.message ?? "План не загрузился";
    details.set(card.code, { ...pending, isPending: false, error });
    repaint();
  }

  function openPreview(key: string): void {
    openKey = key;
    repaint();
    const card = openCard();
    if (!card) return;
    void readDetail(false);
    void readWeather(card);
  }

  /** On whose behalf a card's plan is opened: its rights may come from the manager, or from the person's own work there. */
  function planScope({ scopeKind, owner: manager }: Card): Pick<DayPlanTarget, "surface" | "viewUid"> {
    const onlyWorks = scopeKind === "working" || (manager?.workingAdministrator && manager.businessRoles.length === 0);
    if (view.manager === "all" || (onlyWorks && directory.known()?.canSelect)) return { surface: "director" };
    if (onlyWorks || scopeKind === "access_only") return { surface: "workday" };
    return { surface: "regional", viewUid: view.manager };
  }

  function editPlan(card: Card | undefined): unknown {
    if (!card || !isIsoDate(card.businessDate)) return;
    preview.close(owner);
    return globals.openDayPlan({
      ...planScope(card),
      city: card.code,
      cityTitle: card.title,
      date: card.planDate,
      actualMinor: isFuturePlan(card) ? null : card.takings,
      currencyCode: card.currency,
    });
  }

  function openDay(card: Card | undefined, date = card?.businessDate): void {
    if (!card || !isIsoDate(date)) return;
    const { surface: target, viewUid = "" } = planScope(card);
    preview.close(owner);
    const detail = { city: card.code, businessDate: date, date, route: "#today-beta", surface: target, viewUid };
    dispatchEvent(new CustomEvent("tarkel:network-open-city", { detail }));
  }

  const owner: PreviewOwner = {
    closed() {
      openKey = "";
      repaint();
    },
    editPlan: () => editPlan(openCard()),
    openDay: (date) => openDay(openCard(), date),
    readDetail: () => readDetail(true),
  };

  function chooseRole(role: string): unknown {
    if (role !== "regional" && role !== "director") return;
    const managers = directory.known();
    const isOne = view.manager !== "" && view.manager !== "all";
    const option = managers?.options.find(({ uid }) => uid === view.manager);
    const manager = isOne && managers?.canSelect && !hasRole(option, role) ? "all" : view.manager;
    return choose({ role, manager });
  }

  function chooseManager(uid: string): unknown {
    const managers = directory.known();
    const option = managers?.options.find((listed) => listed.uid === uid);
    if (!managers?.canSelect || (uid !== "all" && !hasRole(option, view.role))) return;
    title = option?.displayName ?? "Доступная сеть";
    const reading = choose({ manager: uid });
    if (surface === "regional")
      dispatchEvent(new CustomEvent("tarkel:network-regional-selected", { detail: { uid, title } }));
    return reading;
  }

  const bound = new WeakSet<HTMLElement>();

  function bind(root: HTMLElement): void {
    if (bound.has(root)) return;
    bound.add(root);
    bindActions(host, root, {
      click: {
        "network-refresh": renew,
        "network-role": chooseRole,
        "network-day": (day) =>
          (view.date || view.day !== day) && choose({ date: "", day: day === "tomorrow" ? "tomorrow" : "today" }),
        "network-today": () => choose({ date: "", day: "today" }),
        "network-filter"(filter) {
          if (isFilter(filter)) view.filter = filter;
          repaint();
        },
        "network-toggle": openPreview,
        "network-plan": (key) => editPlan(cards.find((card) => card.key === key)),
        "network-open-date": (date, { dataset }) =>
          openDay(
            cards.find(({ key }) => key === dataset.card),
            date,
          ),
      },
      input: {
        "network-search"(_, { value }) {
          view.search = value.trim();
          repaint();
        },
      },
      change: {
        "network-date": (_, { value }) =>
          (value === "" || isIsoDate(value)) && value !== view.date && choose({ date: value }),
        "network-region": (_, { value }) => chooseManager(value),
      },
    });
  }

  async function enter(): Promise<void> {
    const isHere = host.capture();
    isSameVisit = isHere;
    repaint();
    await settleManager();
    if (isHere()) await readCities({ canContinue: isHere });
  }

  /** The editor announces every saved command; a row of quick ones causes one read. */
  function followPlan({ detail: { city, businessDate } }: CustomEvent<DayPlanUpdate>): void {
    recent.clear();
    const isShown = cards.some(({ code, planDate }) => code === city && planDate === businessDate);
    if (!place?.isConnected || !isSameVisit() || !isShown) return;
    const held = details.get(city);
    if (held) details.set(city, { ...held, isPending: false, isStale: true });
    clearTimeout(afterSave);
    afterSave = setTimeout(() => isSameVisit() && read.renew(), AFTER_SAVE_MS);
  }

  /** Every figure on screen is of one fresh observation. */
  function isWhole(): boolean {
    const network = read.data();
    if (!network || !confirmedReadBoundary(network)) return false;
    const detail = details.get(openCard()?.code ?? "");
    const hasAll = network.cities.every(
      ({ takings, checks, staff, plan, businessDate }) =>
        isIsoDate(businessDate) && ![takings, checks, staff.worked].includes(null) && plan && !plan.isStale,
    );
    return hasAll && (!openKey || Boolean(detail?.plan && !detail.isStale && detail.observed === network));
  }

  addEventListener("tarkel:day-plan-updated", followPlan, { signal: host.signal });
  host.signal.addEventListener("abort", () => clearTimeout(afterSave));

  return {
    async mount(element: HTMLElement, mount: NetworkMount): Promise<void> {
      const isOther = mount.uid !== undefined && mount.uid !== parent;
      const isNews = isOther && mount.uid !== view.manager;
      if (isOther) parent = mount.uid;
      if (isNews) {
        view.manager = mount.uid ?? "";
        forget();
      }
      if (isNews || mount.uid === view.manager) title = mount.title || "Регион";
      const isEntry = mount.isEntry || isNews || element !== place || !isSameVisit();
      place = element;
      bind(element);
      if (isEntry) await enter();
      else repaint();
    },

    /** True only when every figure on screen is of one fresh observation. */
    async refresh(caller: RenewOptions = {}): Promise<boolean> {
      await settleManager();
      // What came in part is read again whatever the cursor says. The first reply is still to be waited for.
      const currentSince = isWhole() || !read.data() ? caller.currentSince : undefined;
      if (!place?.isConnected || !(await readCities({ ...caller, currentSince }))) return false;
      // A read without news has painted nothing, but the clocks go on.
      if (clockText(read.data()?.generatedAt) !== clockText(seen?.generatedAt)) repaint();
      return isWhole();
    },
  };
}
