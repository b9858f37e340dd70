import { expect, it } from "vitest";
import { startInProcess } from "../../server/in-process";
import {
  answers,
  called,
  calls,
  click,
  find,
  notingBridge,
  press,
  show,
  state,
} from "../../tests/support/board-events";
import { bindTeamEvents, TEAM_CALLS } from "./events";

bindTeamEvents(notingBridge(TEAM_CALLS));

it("a card opens by key for those who may analyse, but never from its own buttons", () => {
  const employee = { id: "7", full_name: "", phone: "", telegram: "", status: "", level_code: "", avatar_version: 0 };
  state.employees = [employee];
  show("teamPage", `<div class="team-card analyzable" data-emp-id="7"><i data-team-action></i></div>`);
  answers.set("canSeeAnalytics", () => false);
  press(".team-card", "Enter");
  answers.set("canSeeAnalytics", () => true);
  expect([press("[data-team-action]", " "), press(".team-card", " ")]).toEqual([false, true]);
  expect(calls).toEqual([["openEmployeeAnalytics", employee]]);
});

const REPORT = "Фото из Telegram: +2 загружено · без фото/приват 3 · не в боте 0";
it.each([
  [200, { ok: true, batch: 59 }, [REPORT]],
  [200, { ok: true, batch: 60 }, [`${REPORT} · повтори для следующей партии`]],
  [403, { ok: false, error: "Нет доступа" }, ["Нет доступа", "error"]],
])("the photo sync answered %i %j gives its button back", async (status, reply, toast) => {
  show("teamPage", `<button id="syncTgAvatarsButton"><span>Фото</span></button>`);
  const button = find<HTMLButtonElement>("main button");
  const looks = () => [button.disabled, button.textContent];
  answers.set("fetchScoped", async () => new Response(null, { status }));
  answers.set("readJsonSafe", async () => ({ updated: 2, no_photo: 3, ...reply }));
  button.click();
  expect(looks()).toEqual([true, "Загрузка…"]);
  await expect.poll(looks).toEqual([false, "Фото"]);
  expect(calls).toContainEqual(["showToast", ...toast]);
  expect(called().includes("loadTeam")).toBe(reply.ok);
});

it("the photo sync asks the server for the current city and reports its counts", async () => {
  const request = startInProcess().connect("manager");
  show("teamPage", `<button id="syncTgAvatarsButton"><span>Фото</span></button>`);
  answers.set("currentCity", () => "severogorsk");
  answers.set("fetchScoped", (path, init) => request(String(path), Object(init)));
  answers.set("readJsonSafe", (response) => response instanceof Response && response.json());
  await click("main button");
  await expect.poll(called).toContain("loadTeam");
  expect(calls.at(-2)?.[1]).toMatch(/^Фото из Telegram: \+0 загружено · без фото\/приват [1-9]\d* · не в боте \d+$/);
});

it.each([
  ["teamPage", 'data-tmb-mode="rank"', { "tq:tmb:mode": "rank" }],
  ["teamPage", 'data-tmb-mode="dir"', {}],
  ["teamPage", 'data-tmb-rankmetric="growth"', { "tq:tmb:rankmetric": "growth" }],
  ["teamPage", 'data-tmb-rankmetric="height"', {}],
])("%s: %s chosen twice is stored and drawn only if it changes something", async (screen, mark, stored) => {
  show(screen, `<button ${mark}></button>`);
  await click("main button");
  await click("main button");
  expect([{ ...localStorage }, calls.length]).toEqual([stored, Object.keys(stored).length]);
});
