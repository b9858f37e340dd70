/*
 * Drives the academy's first screen in a mounted cabinet with a test server behind it, then checks
 * the figures of the path, the daily lesson and the league directly. Screen tests go through
 * `openMap`, click by selector and compare the visible text with its whitespace collapsed. Server
 * switches hold, refuse or replace single replies to reach states that are hard to get otherwise.
 * Since drawing waits for replies, most such checks poll until the text arrives.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AcademyModuleRead, AcademyModuleSummary, AcademyOverview } from "../../../contracts/academy";
import { globals } from "../../../lib/globals";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { leagueHtml, lessonOfTheDay } from "./markup";
import { nextModule, progressOf } from "./path";

const plain = (text = "") => text.replace(/\s+/g, " ").trim();
const view = () => document.getElementById("academyView") as HTMLElement;
const shown = () => plain(view().textContent ?? "");
/**
 * A selector that matches nothing is passed over silently, so a missing button shows up in the
 * next expectation.
 */
const press = (selector: string) => view().querySelector<HTMLElement>(selector)?.click();

async function openMap(login: string, isQuiet: boolean) {
  const mounted = await mountCabinet("checks", login);
  // The stub must be in place before the tab opens, as the layout is chosen while the map is
  // drawn.
  vi.stubGlobal("TarkelPortalHomeBeta", { isEnabled: () => isQuiet });
  onTestFinished(() => void vi.unstubAllGlobals());
  await globals.setPortalTab("academy");
  // The checklist's heading is in both layouts, which makes it a fit sign that the map has been
  // drawn.
  await expect.poll(shown).toContain("Чек-лист перед сменой");
  return mounted;
}

test("a beginner is welcomed once, stands on the first module, and hears why the next step is locked", async () => {
  const { toasts } = await openMap("photographer2", false);
  expect(shown()).toContain("Добро пожаловать в Академию!");
  expect(plain(view().querySelector(".acad-path > li")?.textContent ?? "")).toMatch(/^0% Ты здесь/);
  press(".acad-node[data-acad-locked]");
  expect(toasts).toEqual(["Сначала пройди предыдущую ступень 🔒"]);

  press('[data-acad-checklist="1"]');
  // Heading and counter are neighbouring spans with no space between them, hence "сменой1/6".
  expect(shown()).toContain("Чек-лист перед сменой1/6");
  press("button[data-acad-onboard-close]");
  // Opening the tab again draws the map anew: the tick has to come back from storage, and the
  // welcome has to stay closed.
  await globals.setPortalTab("academy");
  await expect.poll(shown).toContain("Чек-лист перед сменой1/6");
  expect(shown()).not.toContain("Добро пожаловать");
});

test("with the cabinet's board the next lesson leads, and the rest is folded away", async () => {
  await openMap("photographer", true);
  expect(shown()).toMatch(
    /Твоё обучение.*Следующий шагПродолжить обучение.*Один урок — один шаг вперёд.*Все модули3 \/ 6/,
  );
  expect(shown()).not.toContain("Лига знаний");
  // Covers the checklist too, which in the other layout starts open while lines are unticked.
  expect(view().querySelector("details[open]")).toBeNull();
});

test("whoever goes on with learning reaches the module's next lesson each time, and then its test", async () => {
  const { server } = await openMap("trainee", true);
  const learner = server.api("trainee");
  const { modules } = (await learner.get<AcademyOverview>("/api/academy/overview")).body;
  const here = await learner.get<AcademyModuleRead>(`/api/academy/module?id=${modules[0]?.id}`);
  const [first, second, ...others] = here.body.lessons;
  // With the module's reply held back, the lesson must already be readable and its back button
  // must already lead to the module. Only the name of the next lesson depends on that reply, so it
  // appears after `off`.
  const place = server.switches.hold({ path: "/api/academy/module" });
  press(".acad-next");
  await expect.poll(shown).toContain("мин чтения");
  expect(shown()).toContain(first?.title);
  expect(view().querySelector('[data-acad-back="module"]')).not.toBeNull();
  place.off();
  await expect.poll(shown).toContain(`Дальше${second?.title}`);

  // The lessons are marked on the server, past the page. The way back through module and map must
  // therefore load fresh data, and with no lesson left the large button names the module and leads
  // to its test.
  for (const lesson of [first, second, ...others])
    await learner.post("/api/academy/lesson/read", { lessonId: lesson?.id });
  press('[data-acad-back="module"]');
  await expect.poll(() => view().querySelector('[data-acad-back="map"]')).not.toBeNull();
  press('[data-acad-back="map"]');
  await expect.poll(shown).toContain(`Продолжить обучение${modules[0]?.title}`);
  press(".acad-next");
  await expect.poll(shown).toContain("Пройти");
});

test("only the overview must arrive: what else fails is left out, and a failed overview can be asked for again", async () => {
  const { server } = await openMap("photographer", false);
  const others = ["knowledge", "learning-profile", "league", "social"];
  // These refusals last through the retry, while the overview's is lifted before it.
  const refusals = others.map((name) => server.switches.refuse({ path: `/api/academy/${name}` }, 500));
  const refusal = server.switches.refuse({ path: "/api/academy/overview" }, 500);
  await globals.setPortalTab("academy");
  await expect.poll(shown).toContain("Не удалось загрузить академию: 500");
  refusal.off();
  press("[data-acad-retry]");
  await expect.poll(shown).toContain("Твой путь");
  // The texts belong to knowledge, learning profile, league and social in that order, so each
  // failed read is seen to leave its part out.
  expect(shown()).not.toMatch(/Урок дня|Дневной квест|Лига знаний|в Академии/);
  for (const each of refusals) each.off();
});

test("a module that was finished since the last look lights up the next one", async () => {
  const { server } = await openMap("photographer", false);
  expect(view().querySelector(".is-unlocked")).toBeNull();
  const { body } = await server.api("photographer").get<AcademyOverview>("/api/academy/overview");
  const next = body.modules.find(({ done }) => !done) as AcademyModuleSummary;
  // `next` is an object inside `body.modules`, so this changes the reply sent below. The raised
  // rank opens the module after it.
  next.done = true;
  body.profile.rank = 5;
  // `refuse` with status 200 serves here to swap one reply for the prepared body.
  server.switches.refuse({ path: "/api/academy/overview", times: 1 }, 200, { ...body });
  await globals.setPortalTab("academy");
  // The mark is taken off after 1400 ms, so the poll has to see it within that time.
  await expect.poll(() => view().querySelector(".is-unlocked b")?.textContent).toBe("Уход за техникой");
});

test("the path's figures", () => {
  const module = { id: "a", title: "", kind: "", rank: null, done: false, lessons: 1, tests: 3, testsPassed: 2 };
  expect(Math.round(progressOf(module))).toBe(67);
  // Without tests there is no share to work out, and `done` alone decides between 0 and 100.
  expect([false, true].map((done) => progressOf({ ...module, tests: 0, done }))).toEqual([0, 100]);
  const modules = [
    { ...module, done: true },
    { ...module, id: "b", rank: 2 },
    { ...module, id: "c", rank: 1 },
  ];
  const profile = { rank: 1, rankTitle: "", points: 0, badges: [] };
  const overview: AcademyOverview = { ok: true, profile, modules, certificates: [] };
  // At rank 1 the first module is done and "b" asks for 2, so "c" is next although it stands
  // later. Without "c" nothing is open.
  expect(nextModule(overview)?.id).toBe("c");
  expect(nextModule({ ...overview, modules: modules.slice(0, 2) })).toBeUndefined();

  const results = Array.from({ length: 7 }, (_, index) => ({
    lessonId: `${index}`,
    moduleTitle: "",
    title: "",
    snippet: "",
  }));
  // 2024 + 7 + 10 is 2041, and 2041 % 7 leaves 4.
  expect(lessonOfTheDay({ ok: true, query: "", results }, "2024-07-10")?.lessonId).toBe("4");

  // The learner is fourth, just outside the three rows shown, so the separate line with the own
  // place must appear.
  const row = (place: number) => ({ place, name: `№${place}`, isMe: place === 4, awards: 1, weeklyXp: 5 });
  const league = { ok: true, leaders: [1, 2, 3, 4].map(row), me: row(4), daysLeft: 0 } as const;
  const text = plain(leagueHtml(league)?.markup.replace(/<[^>]+>/g, " "));
  expect(text).toMatch(/Финал сезона .*№3 .*Ты: 4 место · 5 XP Весь рейтинг/);
});
