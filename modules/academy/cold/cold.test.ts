import { expect, onTestFinished, test, vi } from "vitest";
import type { AcademyOverview } from "../../../contracts/academy";
import type { OfflineIdentity } from "../../../contracts/outbox";
import { globals } from "../../../lib/globals";
import { academyOf } from "../../../server/academy/academy";
import { testVersionOf } from "../../../server/academy/records";
import { startInProcess } from "../../../server/in-process";
import { fillDevice } from "../../offline/resources/resources.fixture";
import { mountCabinet } from "../../portal/cabinet.fixture";

const LOGIN = "photographer2";
const SLOW = { timeout: 20_000 };
const workspace = () => document.getElementById("academyOfflineWorkspace");
const shown = () => (workspace()?.textContent ?? "").replace(/\s+/g, " ");
const find = <Control extends HTMLElement>(selector: string) => workspace()?.querySelector<Control>(selector);
const picker = () => find<HTMLSelectElement>("select");
const press = (selector: string) => find(selector)?.click();

function pick(title: string): void {
  const field = picker();
  const place = [...(field?.options ?? [])].findIndex(({ text }) => text === title);
  if (!field || place < 0) throw new Error(`"${title}" is not saved`);
  field.value = String(place);
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

/** Answers the question about what is left open. */
async function decide(question: string): Promise<void> {
  await expect.poll(() => document.querySelector("#confirmDialog[open]")?.textContent).toContain(question);
  document.getElementById("confirmOkBtn")?.click();
}

/** A device that has read a lesson and a test, and is now without a network. */
async function prepare() {
  const server = startInProcess();
  const academy = academyOf(server.world);
  const own = server.api(LOGIN);
  const idOf = (code: string) => academy.modules.find((module) => module.code === code)?.id;
  const lessons = academy.lessons.filter(({ moduleId }) => moduleId === idOf("service"));
  for (const { id } of lessons) await own.post("/api/academy/lesson/read", { lessonId: id });
  const testId = academy.tests.find(({ moduleId }) => moduleId === idOf("service"))?.id ?? "";
  const questions = academy.questions.filter((question) => question.testId === testId);
  const mounted = await mountCabinet("checks", LOGIN, { server });
  // Its answers are settled first: without the page beneath it would ask about them in the next test.
  onTestFinished(async () => {
    press("[data-back]");
    await vi.waitUntil(() => !find("[data-back]"));
  });
  for (const path of ["overview", `lesson?id=${lessons[0]?.id}`, `test?id=${testId}`]) {
    const address = `/api/academy/${path}`;
    await mounted.host.transport.request(address);
    await globalThis.TarkelOfflineOperations?.whenReadSaved(address);
    // What was saved within one millisecond would have no order.
    vi.setSystemTime(Date.now() + 1000);
  }
  await globalThis.TarkelPWA?.rememberActor(() => true);
  mounted.setOnline(false);
  const overview = async () => (await own.get<AcademyOverview>("/api/academy/overview")).body;
  const change = () => academy.testVersions.set(testId, testVersionOf(academy, testId) + 1);
  return { ...mounted, questions, overview, change };
}

const TEST = "Проверка: первый контакт";

test("saved lessons are read and a saved test is answered, sent once, and judged by the server alone", async () => {
  const { questions, overview, setOnline } = await prepare();
  expect(await globals.openAcademyOffline?.()).toBe(true);
  expect([...(picker()?.options ?? [])].map(({ text }) => text)).toHaveLength(3);
  pick("Первые десять секунд");
  await expect.poll(shown).toContain("Встань сбоку, а не поперёк пути.");

  pick(TEST);
  await expect.poll(shown).toContain("Вопрос 1 из 4");
  expect(find<HTMLButtonElement>('[data-acad-step="prev"]')?.disabled).toBe(true);
  for (const [place, { correct }] of questions.entries()) {
    press(`[data-acad-goto-q="${place}"]`);
    for (const option of correct) press(`[data-acad-pick="${option}"]`);
  }
  // Another material settles the answers first, and coming back finds them.
  pick("Первые десять секунд");
  await expect.poll(shown).toContain("Встань сбоку");
  pick(TEST);
  await expect.poll(shown).toContain("Вопрос 4 из 4");
  expect(workspace()?.querySelectorAll(".acad-dot.is-done")).toHaveLength(4);
  press("[data-study-send]");
  await expect.poll(shown).toContain("Отправка сохранена · ожидает подключения и проверки сервером.");
  expect([find<HTMLButtonElement>("[data-study-send]")?.disabled, (await overview()).certificates]).toEqual([true, []]);
  setOnline(true);
  await expect.poll(shown, SLOW).toContain("Сервер принял тест: 100%.");
  expect((await overview()).certificates).toHaveLength(1);
});

test("a refused submission says why, and the answers can be sent again", async () => {
  const { change, setOnline } = await prepare();
  // What was saved last is open at once.
  await globals.openAcademyOffline?.();
  expect(shown()).toContain("Вопрос 1 из 4");
  press('[data-acad-pick="1"]');
  press("[data-study-send]");
  await decide("Отвечено 1 из 4.");
  await expect.poll(shown).toContain("Отправка сохранена");
  change();
  setOnline(true);
  await expect.poll(shown, SLOW).toContain("Ответы остались в тесте.");
  expect(find<HTMLButtonElement>("[data-study-send]")?.disabled).toBe(false);
});

test("a phone without room for the answers still lets its person go", async () => {
  await prepare();
  await globals.openAcademyOffline?.();
  fillDevice();
  press('[data-acad-pick="1"]');
  await expect.poll(shown).toContain("Память устройства заполнена");
  press("[data-back]");
  await decide("Закрыть без сохранения?");
  await expect.poll(workspace).toBeNull();
});

test("it opens without anything saved, but only for a photographer in their own cabinet", async () => {
  await mountCabinet("checks", LOGIN);
  expect(await globals.openAcademyOffline?.()).toBe(true);
  expect(shown()).toContain("Материалы ещё не сохранены. Откройте нужные уроки и тесты с интернетом.");
  press("[data-back]");
  await expect.poll(workspace).toBeNull();
  await mountCabinet("checks", "manager", { as: "102" });
  expect(await globals.openAcademyOffline?.()).toBe(false);
});

// The last one: without the app beneath, the only way out of the workspace is a reload.
test("it opens where the app itself could not start, for the person whom the device remembers", async () => {
  await prepare();
  const pwa = globalThis.TarkelPWA;
  const identity = await pwa?.snapshotRow<OfflineIdentity>("identity");
  Object.assign(pwa?.OFFLINE ?? {}, { hiringOfflineIdentity: identity });
  Object.assign(globals.state, { profile: null, bootHalted: true });
  expect(await globals.openAcademyOffline?.()).toBe(true);
  expect(shown()).toMatch(/Повторить вход.*Вопрос 1 из 4/);
  press("[data-study-send]");
  await decide("Отвечено 0 из 4.");
  await expect.poll(shown).toContain("Отправка сохранена");
});
