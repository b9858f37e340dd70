// The learner's academy: header, tabs and one body, in which the screens take turns.

import type { AcademyProgress } from "../../../contracts/academy";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { focusWhole } from "../../../lib/dom/hold-place";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { daysText } from "../../../lib/domain/counts";
import { globals } from "../../../lib/globals";
import { asRecord, errorMessage } from "../../../lib/parse";
import { type Actions, bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { bindLook } from "../../../lib/screen/look/keyboard";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { academyTabsHtml, headerHtml, quietHeaderHtml } from "./header";
import { offlineNoticeHtml } from "./notice";
import type { Academy, AcademyScreen, ScreenFactory } from "./screen";
import { type AcademyTab, type AcademyView, FIRST_SCREEN, type LearnerState } from "./state";
import { captureLearner, createTransport, learnerKey } from "./transport";

/** What takes the person off the screen without asking it first. */
const WAYS_OUT = "[data-portal-tab], [data-acad-tab], [data-acad-goto]";

function lockHint(element: HTMLElement): string {
  if (element.classList.contains("acad-lrow")) return "Сначала пройди предыдущий урок 🔒";
  if (element.hasAttribute("data-acad-test")) return "Тест откроется после всех уроков модуля 🔒";
  return "Сначала пройди предыдущую ступень 🔒";
}

export function createAcademy(host: Host, factories: readonly ScreenFactory[]): PortalTab {
  const page = findElements({
    academyView: "element",
    academyHeader: "element",
    academyTabs: "element",
    academyBody: "element",
  });
  const state: LearnerState = { ...FIRST_SCREEN };
  let request = 0;
  let owner = "";
  /** What stands in the body is a saved copy. */
  let isSavedCopy = false;
  let isSkeleton = false;
  let isRenewing = false;

  function capture(): StillCurrent {
    const own = request;
    const isSame = captureLearner();
    return () => own === request && isSame();
  }

  function begin(): StillCurrent {
    request++;
    return capture();
  }

  const isQuiet = () => Boolean(host.state.portalMode && globalThis.TarkelPortalHomeBeta?.isEnabled());

  function refreshHeader(): void {
    patch(page.academyHeader, isQuiet() ? quietHeaderHtml(state) : headerHtml(state));
    patch(
      page.academyTabs,
      academyTabsHtml(state.tab, (tab) => Boolean(views[tab === "path" ? "map" : tab])),
    );
  }

  function paint(content: Html, savedAt?: number): void {
    isSavedCopy = savedAt !== undefined;
    isSkeleton = false;
    patch(page.academyBody, html`${offlineNoticeHtml(savedAt)}${content}`);
  }

  function fail(error: unknown): void {
    const action = buttonHtml({ label: "Повторить", marks: { "data-acad-retry": true } });
    paint(emptyHtml({ icon: "wifi-off", title: errorMessage(error, "Ошибка"), action }));
  }

  async function load<Data>(read: () => Promise<Data>, show: (data: Data) => unknown): Promise<void> {
    const isQuietly = isRenewing && !isSkeleton;
    // A quiet load overtakes nothing that somebody has asked for.
    const isCurrent = isQuietly ? capture() : begin();
    if (!isQuietly) {
      paint(skeletonHtml(5));
      isSkeleton = true;
    }
    try {
      const data = await read();
      if (isCurrent()) show(data);
    } catch (error) {
      if (isCurrent() && !isQuietly) fail(error);
    }
  }

  /** A certificate is looked at once; coming back finds the map. */
  function reopen(): unknown {
    begin();
    const view = state.tab === "path" ? views[state.view] : views[state.tab];
    return (view ?? views.map)?.();
  }

  /** Only what is chosen from: nothing moves under somebody who reads a lesson or answers. */
  function renew(): unknown {
    const shown = state.tab === "path" ? state.view : state.tab;
    if (!(shown === "map" || shown === "module" || shown === "board") || !navigator.onLine) return undefined;
    isRenewing = true;
    try {
      return views[shown]?.();
    } finally {
      isRenewing = false;
    }
  }

  /** What was pressed has gone with the view before it. */
  async function focusHeading(opening: unknown): Promise<void> {
    const isStillOpen = capture();
    await opening;
    const heading = page.academyBody.querySelector("h2");
    if (heading && isStillOpen()) focusWhole(heading);
  }

  function open(view: AcademyView, held: Partial<LearnerState> = {}): unknown {
    const isChosenByKey = page.academyBody.querySelector(":focus-visible");
    Object.assign(state, held, { view });
    begin();
    refreshHeader();
    scrollTo(0, 0);
    const opening = views[view]?.();
    if (isChosenByKey) void focusHeading(opening);
    return opening;
  }

  function openTab(tab: AcademyTab): unknown {
    Object.assign(state, { tab, view: "map" });
    refreshHeader();
    return reopen();
  }

  const academy: Academy = {
    ...createTransport(host),
    host,
    state,
    open,
    openTab,
    load,
    capture,
    begin,
    paint,
    refreshHeader,
    isQuiet,
    mayWrite: () => !host.state.portalAs || Boolean(host.state.profile?.testWrite),
  };

  const screens: AcademyScreen[] = factories.map((create) => create(academy));
  const views: NonNullable<AcademyScreen["views"]> = Object.assign({}, ...screens.map((screen) => screen.views));

  function sayStreak(): void {
    const { current = 0, freezes = 0 } = state.lp?.streak ?? {};
    if (!current) host.toast("Пройди урок сегодня и начни серию обучения 🔥", "info");
    else
      host.toast(
        `Серия ${daysText(current)}! Заморозок: ${freezes}. Пройди урок сегодня, чтобы не потерять 🔥`,
        "info",
      );
  }

  async function goBack(target: string): Promise<unknown> {
    for (const screen of screens) if ((await screen.mayGoBack?.()) === false) return undefined;
    if (target === "module" && state.moduleId) return open("module", { tab: "path" });
    return openTab(target === "knowledge" ? "knowledge" : "path");
  }

  // The order decides where an element has several marks: a locked row also carries the mark of its lesson or test.
  const clicks: Actions["click"] = {
    "acad-tab": (tab) => openTab(tab as AcademyTab),
    "acad-goto": (tab) => openTab(tab as AcademyTab),
    "acad-streak": sayStreak,
    "acad-locked": (_value, element) => host.toast(lockHint(element), "info"),
    "acad-module": (moduleId) => open("module", { tab: "path", moduleId }),
    "acad-lesson": openLesson,
    "acad-back": goBack,
    "acad-retry": reopen,
  };
  const of = <Kind extends keyof Actions>(kind: Kind): Actions[Kind] =>
    Object.assign({}, ...screens.map(({ actions }) => actions?.[kind]));
  bindLook(page.academyView, host.signal);
  bindActions(host, page.academyView, {
    click: { ...clicks, ...of("click") },
    change: of("change"),
    input: of("input"),
  });

  /** One that was found in the knowledge base leads back there. */
  function openLesson(lessonId: string): unknown {
    return open("lesson", { tab: state.tab === "knowledge" ? "knowledge" : "path", lessonId });
  }

  const { signal } = host;
  const announceLeaving = () => {
    for (const screen of screens) screen.leaving?.();
  };
  document.addEventListener("click", (event) => closest(event, WAYS_OUT) && announceLeaving(), {
    capture: true,
    signal,
  });
  addEventListener("pagehide", announceLeaving, { signal });

  addEventListener(
    "tarkel:offline-actions-confirmed",
    ({ detail }) => {
      const isOwn = () => detail.actorRef === globalThis.TarkelPWA?.actingRef();
      if (asRecord(detail.receipt.offlineReceipt).operation !== "academy.test.submit" || !isOwn()) return;
      for (const screen of screens) screen.testConfirmed?.(detail);
      void renew();
      void globals.loadGamifProfile();
      academy.get<AcademyProgress>("/api/academy/progress", { fresh: true }).then(
        ({ profile }) => {
          if (!isOwn()) return;
          state.profile = profile;
          refreshHeader();
        },
        (error) => console.warn("[academy] the progress was not read", error),
      );
    },
    { signal },
  );

  return {
    open({ lessonId }) {
      if (owner !== learnerKey()) {
        for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
        Object.assign(state, FIRST_SCREEN);
        owner = learnerKey();
      }
      refreshHeader();
      return lessonId ? openLesson(lessonId) : reopen();
    },
    refresh: () => (isSavedCopy ? renew() : undefined),
  };
}
