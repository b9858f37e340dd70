/*
 * Drives the wizard in a real browser against an in-process server, and tests the city code and
 * the poll pauses as plain functions. `openWizard` starts a new server unless given one, types the
 * name and leaves the wizard on the team step. From there `press` moves from pane to pane. The
 * server's switches refuse, hold or drop replies and move its clock, so a test can bring about a
 * failure or a finished run at a chosen moment. Results are polled, because the wizard answers its
 * clicks asynchronously.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { AdminCitiesReply } from "../../../contracts/cities";
import { sleep } from "../../../lib/async";
import { MEANT_MS } from "../../../lib/dom/not-taken";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find, textOf } from "../../../tests/support/on-page";
import { pauseBefore } from "./follower";
import type { Connection } from "./progress-view";
import { citySlugFromTitle } from "./slug";

/**
 * Functions rather than constants, so the element is looked up anew at each use.
 */
const dialog = () => find<HTMLDialogElement>("#cityCreateDialog");
const primary = () => find<HTMLButtonElement>("#cityCreatePrimary");
const shown = (pane: string) => find(`[data-city-create-pane=${pane}]`);

/** Over a screen that has nothing to do with the settings. */
async function openWizard(title: string, { withTeam = false, server = startInProcess() } = {}) {
  const mounted = await mountScreen("summary", "owner", { server });
  await globals.openCityCreateDialog();
  await userEvent.fill(find("#cityCreateName"), title);
  await press("team");
  if (withTeam) {
    await userEvent.fill(find("#cityCreateTeamEditor [data-team-search]"), "Анна Ветрова");
    // The search has to offer the person before Enter is pressed, or there would be nothing to
    // choose.
    await expect.poll(() => find("#cityCreateTeamEditor .menu-item").textContent).toContain("Анна Ветрова");
    await userEvent.keyboard("{Enter}");
  }
  // Asks the server directly, so it tells what was really created and not what the page shows.
  const codes = async () =>
    (await server.api("owner").get<AdminCitiesReply>("/api/cities?all=1")).body.cities.map(({ code }) => code);
  return { ...mounted, server, codes };
}

async function press(next: string): Promise<void> {
  primary().click();
  // A visible pane is not enough: the check and the creation show theirs while still busy. Waiting
  // for the enabled button as well means their answer has come.
  await expect.poll(() => shown(next).hidden || primary().disabled).toBe(false);
}

test("a city gets its code from its name", () => {
  // The third name has a Ukrainian і, which the table lacks, so it becomes an underscore. In the
  // fourth ъ vanishes, the comma and space join into one underscore, and the one left by the
  // exclamation mark is trimmed.
  const codes = ["Москва", "Нижний Новгород", "Мінск", " Объездная, 5! "].map(citySlugFromTitle);
  expect(codes).toEqual(["moskva", "nizhniy_novgorod", "m_nsk", "obezdnaya_5"]);
});

test("a double click goes one step, and creating a city leaves it in sight", async () => {
  const { server } = await openWizard("Лесной");
  const asked = (path: string) => server.switches.requests({ method: "POST", path }).length;
  const doubleClick = async (button: HTMLElement) => {
    // Waits first, so the click before it cannot make the first click of this pair look
    // accidental.
    await sleep(MEANT_MS);
    await userEvent.dblClick(button);
  };
  await doubleClick(primary());
  await expect.poll(() => textOf("#cityCreatePrimary")).toBe("Создать город");
  // The double click ran one check and created nothing, although the same button already read as
  // the creation.
  expect([asked("/api/cities/preflight"), asked("/api/cities")]).toEqual([1, 0]);
  // Two steps back would have ended at the details.
  await doubleClick(find("#cityCreateBack"));
  expect(shown("team").hidden).toBe(false);
  await press("preflight");
  await doubleClick(primary());
  await expect.poll(() => textOf("#cityCreateProgress")).toContain("Город создаётся");
  // The wizard is still open, and no other dialog has opened over it.
  expect([...document.querySelectorAll("dialog[open]")]).toEqual([dialog()]);
});

test("a new city is followed until it is ready, and is in the switcher at once", async () => {
  const { server, host } = await openWizard("Нижний Новгород");
  await press("preflight");
  expect(shown("preflight").textContent).toContain("Всё готово");
  await press("progress");
  await expect.poll(() => host.state.cities.map(({ code }) => code)).toContain("nizhniy_novgorod");
  await expect.poll(() => shown("progress").textContent).toContain("Город создаётся");
  // Moves the server's clock a minute on, by which time the run is over; the next poll then finds
  // the city ready.
  server.switches.setClock(server.world.now() + 60_000);
  await expect.poll(() => shown("progress").textContent).toContain("Город готов");
});

test.each([
  ["nobody", "Инфраструктура подключена. Руководителю города нужен аккаунт"],
  ["manager", "Инфраструктура подключена"],
])("a ready city in which %s has an account says: %s", async (login, detail) => {
  const { server, host } = await openWizard("Лесной");
  await press("preflight");
  await press("progress");
  await expect.poll(() => host.state.cities.map(({ code }) => code)).toContain("lesnoy");
  // Granted before the clock moves, so the look that finds the city ready finds its manager too.
  // The `nobody` row grants nothing.
  if (login === "manager") server.switches.grantCity(login, "lesnoy");
  const places = () => [...dialog().querySelectorAll("footer .btn")].map((button) => button.getBoundingClientRect().x);
  // Taken before the city is ready, to show that the late account button does not shift the
  // footer.
  const before = places();
  server.switches.setClock(server.world.now() + 60_000);
  // Title and detail stand in neighbouring elements, so their texts join without a space.
  await expect.poll(() => textOf("#cityCreateProgress [role=status]")).toBe(`Город готов${detail}`);
  expect(document.querySelectorAll("[data-city-create=account]")).toHaveLength(login === "manager" ? 0 : 1);
  // Somebody may be about to press one of them.
  expect(places()).toEqual(before);
});

test("the check says how to mend what it found, and shows what the server knows of the country", async () => {
  const { server } = await openWizard("Северогорск");
  await press("preflight");
  expect(shown("preflight").textContent).toContain("Как исправить: Вернись к шагу «Данные» и придумай другой код.");
  // A failed check leaves `passed` empty, so the same button runs the check again.
  server.switches.refuse({ path: "/api/cities/preflight" }, 502, { ok: false, error: "urlopen timed out" });
  primary().click();
  await expect.poll(() => shown("preflight").textContent).toContain("Как исправить: Повторите проверку");
  // Nothing repeats a check by itself, so the advice must not promise it.
  expect(shown("preflight").textContent).not.toContain("автоматически");
  server.switches.heal();
  // Another server names only what it takes otherwise.
  server.switches.refuse({ path: "/api/cities/preflight" }, 200, {
    ok: true,
    ready: true,
    normalized: { timezone: "Asia/Almaty" },
    countryProfile: { code: "KZ", currency: "USD" },
  });
  primary().click();
  await expect.poll(() => shown("preflight").textContent).toContain("Всё готово");
  // The form itself takes over the normalized time zone.
  expect(find<HTMLInputElement>("#cityCreateTimezone").value).toBe("Asia/Almaty");
  expect(find("#cityCreateCountryProfile").textContent).toContain("USD");
});

test("a city with a team whose reply is lost is created once and followed", async () => {
  const { server, codes } = await openWizard("Лесной", { withTeam: true });
  await press("preflight");
  const lost = server.switches.dropReply({ method: "POST", path: "/api/cities" });
  // Switched off after the first hit, so only one reply is lost.
  void lost.hit.then(lost.off);
  await press("progress");
  await expect.poll(() => shown("progress").textContent).toContain("Город создаётся");
  expect((await codes()).filter((code) => code === "lesnoy")).toHaveLength(1);
  // The second attempt finds the city in the list and sends no second request.
  expect(server.switches.requests({ method: "POST", path: "/api/cities" })).toHaveLength(1);
  // The button needs a known city, so the one found in the list was taken up like a created one.
  await expect.poll(() => find("#cityCreateOpenPassport").hidden).toBe(false);
});

test.each([false, true])(
  "a code that was taken since the check stays a refusal (with a team: %s)",
  async (withTeam) => {
    const { server, codes } = await openWizard("Лесной", { withTeam });
    await press("preflight");
    // Same code but another title, so the wizard must not take it for its own city. It is created
    // after the check has passed, which leaves the refusal to the creation itself.
    const twin = { code: "lesnoy", title: "Чужой", timezone: "", country_code: "RU", team: [] };
    await server.api("owner").post("/api/cities", twin);
    await press("progress");
    await expect.poll(() => shown("progress").textContent).toContain("Код «lesnoy» уже у города Чужой");
    expect(find("#cityCreateOpenPassport").hidden).toBe(true);
    // Three steps back from the failed creation, through the check and the team to the details,
    // where the code can be changed.
    for (const _step of ["preflight", "team", "details"]) find("#cityCreateBack").click();
    await userEvent.fill(find("#cityCreateCode"), "lesnoy_2");
    await press("team");
    await press("preflight");
    await press("progress");
    await expect.poll(codes).toContain("lesnoy_2");
  },
);

test("a repeat that the server refuses says why", async () => {
  const { server } = await openWizard("Лесной");
  const stopped = {
    ok: true,
    provision: { status: "paused" },
    automation: { overall: "paused", lastError: "timeout" },
  };
  // Each look now finds a paused city, which is what makes the repeat button appear.
  server.switches.refuse({ method: "GET", path: /\/automation$/ }, 200, stopped);
  server.switches.refuse({ path: /\/provision$/ }, 409, { ok: false, error: "BOT_GROUPS_BLOCKED" });
  await press("preflight");
  await press("progress");
  await expect.poll(() => shown("progress").textContent).toContain("Внешний сервис временно недоступен");
  primary().click();
  // The reason of the refusal replaces the earlier text about the timeout.
  await expect.poll(() => shown("progress").textContent).toContain("Боту запрещено вступать в группы");
});

test("what was typed is there when the wizard opens again, and a late answer leaves it alone", async () => {
  const { server } = await openWizard("Лесной", { withTeam: true });
  // Holds the check's answer, so the wizard can be closed and opened again before it arrives.
  const held = server.switches.holdReply({ method: "POST", path: "/api/cities/preflight" });
  primary().click();
  await held.hit;
  find("#cityCreateClose").click();
  await expect.poll(() => dialog().open).toBe(false);
  await globals.openCityCreateDialog();
  // Let go only now, when the answer belongs to an opening that is over.
  held.off();
  expect(find<HTMLInputElement>("#cityCreateName").value).toBe("Лесной");
  await press("team");
  expect(find("#cityCreateTeamEditor").textContent).toContain("Анна Ветрова");
});

test("polls are rare while the next attempt is far off, and end with the run", () => {
  const at = (status: string, seconds = Number.NaN) => {
    // Without seconds the date is empty and parses to NaN. Comparisons with NaN are false, so the
    // shortest of the three waits results.
    const nextAttemptAt = Number.isNaN(seconds) ? "" : new Date(seconds * 1000).toISOString();
    // With `now` at 0 the seconds given are the time left.
    return pauseBefore({ automation: { nextAttemptAt: "" }, provision: { status, nextAttemptAt } } as Connection, 0);
  };
  const waits = [600, 180, 20, undefined].map((seconds) => at("retry_wait", seconds));
  // 600 s is over 300 s and gives a minute, 180 s is over 60 s and gives half of it, and 20 s or
  // no date gives 10 s.
  expect(waits).toEqual([60_000, 30_000, 10_000, 10_000]);
  // A status that is neither ended nor `retry_wait` is polled at the usual pace, and an ended one
  // not at all.
  expect([at("not_queued"), at("paused"), at("ready")]).toEqual([4000, undefined, undefined]);
});
