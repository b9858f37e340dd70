import { expect, onTestFinished, test, vi } from "vitest";
import type { AcademyOverview } from "../../../contracts/academy";
import { html } from "../../../lib/dom/html";
import { globals } from "../../../lib/globals";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { createAcademy } from ".";
import type { Academy, AcademyScreen } from "./screen";

const body = () => document.getElementById("academyBody") as HTMLElement;
const OVERVIEW = "/api/academy/overview";

/** The frame alone, around the screen of a test. */
async function mountFrame(screen: (academy: Academy) => AcademyScreen = () => ({}), login = "photographer", as = "") {
  const mounted = await mountCabinet("checks", login, { as });
  const view = document.createElement("section");
  view.id = "academyView";
  view.innerHTML = '<div id="academyHeader"></div><div id="academyTabs"></div><div id="academyBody"></div>';
  document.body.append(view);
  onTestFinished(() => view.remove());
  let academy = {} as Academy;
  const tab = createAcademy(mounted.host, [
    (given) => {
      academy = given;
      return screen(given);
    },
  ]);
  return { ...mounted, academy, tab };
}

test("the newest wish wins: neither the answer nor the error of an overtaken load is painted", async () => {
  const { academy } = await mountFrame();
  const waiting: { answer(text: string): void; fail(error: Error): void }[] = [];
  const load = () =>
    academy.load<string>(
      () => new Promise((answer, fail) => waiting.push({ answer, fail })),
      (text) => academy.paint(html`${text}`),
    );
  const loads = [load(), load(), load()];
  const isStillOpen = academy.capture();
  waiting[2]?.answer("третий");
  waiting[1]?.fail(new Error("второй не удался"));
  waiting[0]?.answer("первый");
  await Promise.all(loads);
  expect([body().textContent, isStillOpen()]).toEqual(["третий", true]);
  academy.openTab("path");
  expect(isStillOpen()).toBe(false);
});

test("without a network a saved copy answers, but never a read that must be fresh, nor for somebody else", async () => {
  const { academy, setOnline } = await mountFrame();
  const read = (options?: { fresh?: boolean }) => academy.get<AcademyOverview>(OVERVIEW, options);
  const live = await read();
  await globalThis.TarkelOfflineReads?.whenReadSaved(OVERVIEW);
  setOnline(false);
  const saved = await read();
  expect(saved).toMatchObject({ modules: live.modules, profile: live.profile, offlineSavedAt: expect.any(Number) });
  await expect(read({ fresh: true })).rejects.toThrow(/Нет сети|Нужно свежее/);
  await expect(academy.post("/api/academy/lesson/read", {})).rejects.toThrow("Подключитесь к интернету.");
  globals.state.portalAs = "102";
  await expect(read()).rejects.toThrow("Нет сети");
});

test("a read that ends under another account or city is refused, and so is what the server refuses", async () => {
  const { academy, server, host } = await mountFrame();
  const late = server.switches.delay({ path: OVERVIEW }, 50);
  const reading = academy.get(OVERVIEW);
  Object.assign(host.state.profile ?? {}, { city: "zarechye" });
  await expect(reading).rejects.toThrow("Аккаунт или город изменился");
  late?.off();
  server.switches.refuse({ path: OVERVIEW, times: 1 }, 500);
  await expect(academy.get(OVERVIEW)).rejects.toThrow("Не удалось загрузить академию: 500");
  server.switches.refuse({ path: OVERVIEW, times: 1 }, 200, { ok: false, error: "Модуль закрыт" });
  await expect(academy.get(OVERVIEW)).rejects.toThrow("Модуль закрыт");
});

test("a device that cannot remember the person still learns", async () => {
  const { academy } = await mountFrame();
  const outbox = globalThis.TarkelPWA;
  vi.stubGlobal("TarkelPWA", { ...outbox, rememberActor: () => Promise.reject(new Error("disk")) });
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(await academy.get(OVERVIEW)).toMatchObject({ ok: true });
});

test("a locked control says why and opens nothing, though it also carries the mark of what it would open", async () => {
  const opened: string[] = [];
  const { academy, tab, toasts } = await mountFrame(({ state }) => ({
    views: { map: () => undefined, lesson: () => opened.push(`${state.tab} ${state.lessonId}`) },
    actions: { click: { "acad-test": (id) => opened.push(id) } },
  }));
  tab.open({ signal: new AbortController().signal });
  academy.paint(html`<button class="acad-lrow" data-acad-lesson="7" data-acad-locked>a</button>
    <button data-acad-test="8" data-acad-locked>b</button><button data-acad-locked>c</button><button data-acad-lesson="9">d</button>`);
  for (const button of body().querySelectorAll("button")) button.click();
  expect(toasts).toEqual([
    "Сначала пройди предыдущий урок 🔒",
    "Тест откроется после всех уроков модуля 🔒",
    "Сначала пройди предыдущую ступень 🔒",
  ]);
  expect(opened).toEqual(["path 9"]);
});

test("coming back finds the same screen, and another person's academy starts anew", async () => {
  const opened: string[] = [];
  const { tab, host } = await mountFrame(({ state }) => ({
    views: { map: () => opened.push("map"), lesson: () => opened.push(`lesson ${state.lessonId}`) },
  }));
  const { signal } = new AbortController();
  tab.open({ signal });
  tab.open({ signal, lessonId: "7" });
  tab.open({ signal });
  host.state.portalAs = "102";
  tab.open({ signal });
  expect(opened).toEqual(["map", "lesson 7", "lesson 7", "map"]);
});

test("a confirmed test renews the header's points, unless it was somebody else's", async () => {
  const confirmed: string[] = [];
  const { academy, server } = await mountFrame(() => ({
    testConfirmed: ({ clientKey }) => void confirmed.push(clientKey),
  }));
  const confirm = (actorRef: string, operation: string, clientKey: string) =>
    dispatchEvent(
      new CustomEvent("tarkel:offline-actions-confirmed", {
        detail: { actorRef, clientKey, body: {}, receipt: { ok: true, offlineReceipt: { operation, clientKey } } },
      }),
    );
  const own = globalThis.TarkelPWA?.actingRef() ?? "";
  const { profile } = (await server.api("photographer").get<AcademyOverview>(OVERVIEW)).body;
  confirm("emp:1", "academy.test.submit", "a");
  confirm(own, "academy.admin.test", "b");
  expect(academy.state.profile).toBeUndefined();
  confirm(own, "academy.test.submit", "c");
  await expect.poll(() => academy.state.profile).toEqual(profile);
  expect(confirmed).toEqual(["c"]);
});

test("a saved map gives way once the network is back, quietly; a saved lesson stays under its reader", async () => {
  const { academy, tab, server, setOnline } = await mountFrame((own) => {
    const show = () =>
      own.load(
        () => own.get<AcademyOverview>(OVERVIEW),
        ({ offlineSavedAt }) => own.paint(html`${offlineSavedAt ? "копия" : "сервер"}`, offlineSavedAt),
      );
    return { views: { map: show, lesson: show } };
  });
  const refresh = () => tab.refresh?.({ canContinue: () => true });
  await academy.open("map");
  await globalThis.TarkelOfflineReads?.whenReadSaved(OVERVIEW);
  setOnline(false);
  await academy.open("map");
  await refresh();
  expect(body().textContent).toContain("копия");
  setOnline(true);
  server.switches.refuse({ path: OVERVIEW, times: 1 }, 500);
  await refresh();
  expect(body().textContent).toContain("копия");
  await refresh();
  expect(body().textContent).toBe("сервер");

  setOnline(false);
  await academy.open("lesson");
  setOnline(true);
  await refresh();
  expect(body().textContent).toContain("копия");
});
