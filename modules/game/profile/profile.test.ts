/*
 * Runs the progress card, the «Достижения» tab and the contest blocks against a mounted cabinet
 * with a test server, or on bare markup where no page is needed. The cabinet tests go through
 * `openCabinet`, then change the server's answers through its switches or its world and compare
 * what the page shows next. The markup tests feed small replies through `parseProfile` first, so
 * they cover the parser's defaults together with the painters.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { gamifBadgeStrip } from "../../../lib/screen/game/badges";
import { parseBadges } from "../../../lib/screen/game/parse";
import { gamificationOf } from "../../../server/gamification/records";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { parseProfile } from "../parse";
import { renderGamifBattle, renderGamifLeague, renderGamifQuests } from "./contests";

/**
 * Hard spaces count as white space here, so expected texts can be written with plain ones.
 */
const plain = (text: string | undefined) => (text ?? "").replace(/\s+/g, " ").trim();
const textOf = (selector: string) => plain(document.querySelector(selector)?.textContent);
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
/**
 * Tags become spaces and not nothing, or the words of neighbouring elements would run together.
 */
const read = ({ markup }: { markup: string }) => plain(markup.replace(/<[^>]+>|&nbsp;/g, " "));

/** The checks are opened first, so that the home board is chosen before a tab asks for it. */
async function openCabinet(tab: string, { isQuiet = false, login = "photographer", as = "" } = {}) {
  const mounted = await mountCabinet("checks", login, { as });
  // The stub is in place before anything is loaded, and is undone when the test ends, so the
  // choice of board does not reach the next test.
  vi.stubGlobal("TarkelPortalHomeBeta", { isEnabled: () => isQuiet });
  onTestFinished(() => void vi.unstubAllGlobals());
  // The state is shared through `globals`, so a period picked by an earlier test is emptied here.
  globals.state.portalGamifPeriod = "";
  await mounted.host.load("portal.today");
  await globals.setPortalTab(tab);
  return mounted;
}

test("the progress card hides after a failed read and is back with the next, though nothing has changed", async () => {
  const { server } = await openCabinet("checks");
  // A missing card does not pass as shown: its text is empty and so lacks the words looked for.
  const isShownAfterRead = async () => {
    await globals.loadGamifProfile();
    return !document.getElementById("todayProgress")?.hidden && textOf("#todayProgress").includes("Зал славы");
  };
  // The third read brings the same data as the first, so the card must come back through its
  // `hidden` flag and not through a change of markup.
  const seen = [await isShownAfterRead()];
  const fault = server.switches.refuse({ path: "/api/my/gamification-profile" }, 400);
  seen.push(await isShownAfterRead());
  fault.off();
  seen.push(await isShownAfterRead());
  expect(seen).toEqual([true, false, true]);
});

// The photographer gets one level pop and one toast for quests. The manager who looks at the
// cabinet of another person gets neither.
test.each([
  ["photographer", "", 1],
  ["manager", "101", 0],
])("the first level seen is silent, and the day's quests are praised once: %s", async (login, as, times) => {
  const { server, toasts } = await openCabinet("checks", { login, as });
  const pops = () => document.querySelectorAll(".game-level-pop").length;
  onTestFinished(() => document.querySelector(".game-level-pop")?.remove());
  await globals.loadGamifProfile();
  expect(pops()).toBe(0);
  // The server's list of levels grows between the two reads, so the second reply can carry a level
  // that the first did not.
  gamificationOf(server.world).levels.push([1, "Гуру", "🧘"]);
  await globals.loadGamifProfile();
  // Counted after two reads, so a single toast also shows that the second read did not praise the
  // same quests again.
  expect([pops(), toasts.filter((message) => message.includes("за квесты")).length]).toEqual([times, times]);
});

test("the tab follows its period, and a quiet read replaces the error with the same card as before", async () => {
  const { server } = await openCabinet("gamif");
  await expect.poll(() => textOf("#portalGamifCard")).toMatch(/Анна Ветрова.*из \d+ · Месяц/);
  press('[data-gamif-period="day"]');
  await expect.poll(() => textOf("#portalGamifCard")).toMatch(/нет закрытых выходов · День/);
  // Only one request is refused, so the quiet refresh further down gets a proper reply.
  server.switches.refuse({ path: "/api/my/gamification", times: 1 }, 500);
  // Pressing the period that is already chosen still loads anew, which is what brings the error
  // onto the page.
  press('[data-gamif-period="day"]');
  await expect.poll(() => textOf("#portalGamifNotice [role=alert]")).toContain("Повторить загрузку");
  const tab = await globals.portalGamifTab?.();
  expect(await tab?.refresh?.({ canContinue: () => true })).toBe(true);
  expect([
    textOf("#portalGamifCard").includes("Анна Ветрова"),
    document.getElementById("portalGamifNotice")?.hidden,
  ]).toEqual([true, true]);

  const touched = vi.fn();
  const observer = new MutationObserver(touched);
  // The card's figures may still be counting up.
  const notice = document.getElementById("portalGamifNotice") as HTMLElement;
  // Only the notice is watched, with all kinds of change, so even setting an attribute on it again
  // would be caught.
  observer.observe(notice, { subtree: true, childList: true, attributes: true, characterData: true });
  expect(await tab?.refresh?.({ canContinue: () => true })).toBe(true);
  observer.disconnect();
  expect(touched).not.toHaveBeenCalled();
});

test("with the home board on, a check is a folded note that leads to the profile, whose folds outlast a repaint", async () => {
  const { server, host, toasts } = await openCabinet("checks", { isQuiet: true });
  await host.load("game");
  globals.celebrateCheck(500, { xpGained: 35, milestone: 5000 });
  globals.celebrateMilestone(5000);
  // The text of the summary has no space before its number, hence "обновлён2". Neither an effect
  // nor a toast may appear beside the note.
  expect([textOf("#betaProgressFeedback summary"), document.querySelector(".game-fx"), toasts]).toEqual([
    "Прогресс обновлён2",
    null,
    [],
  ]);
  press("#betaProgressFeedback button");
  await expect.poll(() => textOf("#portalGamifProfile")).toContain("Твои достижения");
  expect(document.getElementById("betaProgressFeedback")).toBeNull();

  press('[data-key="results"] summary');
  await expect.poll(() => textOf("[data-game-results]")).toContain("· Месяц");
  // The profile is loaded by now, so this press reads only the results again while the fold stays
  // open.
  press('#portalGamifProfile [data-gamif-period="all"]');
  await expect.poll(() => textOf("[data-game-results]")).toContain("· Всё время");
  // The new check changes the profile itself, so the refresh has to repaint it. The last line then
  // looks for the results inside `details[open]`, which fails if the repaint closed the fold or
  // lost the period.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 9000 });
  await (await globals.portalGamifTab?.())?.refresh?.({ canContinue: () => true });
  expect(textOf("#portalGamifProfile section:nth-of-type(2)")).toContain("Двадцатка");
  expect(textOf("details[open] [data-game-results]")).toContain("· Всё время");
});

test("a league's window shows its gaps and zones", () => {
  // The ranks cover each case: 1 rises, 7 follows a gap, 0 has no known place, and 9 falls in a
  // league of 10 where the last two drop.
  const rows = [1, 2, 7, 0, 9].map((rank) => ({ rank, name: "Ия", revenue: 5 }));
  const { league } = parseProfile({ league: { size: 10, promote: 1, demote: 2, rows } });
  // All rows share one name and one sum, so both can be cut out, leaving the ranks and their
  // marks.
  const shown = read(renderGamifLeague(league)).replace(/ Ия| 5( ₽)?/g, "");
  expect(shown).toBe(
    "🏆 Лига · неделя 1 ↑ 2 ··· 7 — 9 ↓ Топ-1 в лигу выше · последние 2 — ниже · итоги — в воскресенье",
  );
});

test.each([
  [0, 0, "Счёт ещё не открыт"],
  [70, 70, "Ничья"],
  [50, 70, "Отстаём на 20"],
])("a battle at %i against %i", (my, rival, status) => {
  // Neither `diff` nor `leading` is given, so the gap comes from the sums and the side counts as
  // behind.
  const { cityBattle } = parseProfile({ cityBattle: { my: { sum: my }, rival: { sum: rival } } });
  expect(read(renderGamifBattle(cityBattle))).toContain(status);
});

test("a quest's unit follows its target, and a strip counts the badges that it leaves out", () => {
  // The units are a known word with spaces, a capital and a dot, a word that is shortened, and one
  // that is unknown and stays as it is.
  const daily = [" Чеков. ", "выход", "км"].map((unit) => ({ unit, progress: 2, target: 3 }));
  expect(read(renderGamifQuests(parseProfile({ quests: { daily } }).quests))).toMatch(
    /2 \/ 3 чека.*2 \/ 3 вых\..*2 \/ 3 км/,
  );
  const strip = (codes: string[]) => read(gamifBadgeStrip({ badges: parseBadges(codes.map((code) => ({ code }))) }));
  // `level3` alone leaves a dash, so it is not counted as a badge. Of the six others four are
  // shown, which leaves "+2".
  expect([strip(["level3"]), strip(["level3", ..."abcdef"])]).toEqual(["—", "+2"]);
});
