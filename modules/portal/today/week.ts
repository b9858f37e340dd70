// The week's chart and the month's goal, which one read feeds.
import type { Host } from "../../../contracts/host";
import type { PortalWeekStats } from "../../../contracts/portal-today";
import { findElements } from "../../../lib/dom/elements";
import { usualSum } from "../../../lib/domain/usual-money";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { moneyText, readMoney } from "../../../lib/screen/money-field";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import { report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { readStored, writeStored } from "../../../lib/storage";
import { currencySign, myUrl, refusesInPreview } from "../cabinet";
import { parseGoal, parseWeek, showBlock } from "../figures";
import { goalHtml, isGoalReached, weekHtml } from "./week-markup";

/**
 * Holds the month last celebrated, such as 2026-07.
 */
const CELEBRATED_KEY = "tk:goal:done";

export function createWeek(host: Host) {
  const { todayWeek, todayWeekNotice, todayGoal } = findElements({
    todayWeek: "element",
    todayWeekNotice: "element",
    todayGoal: "element",
  });
  const saveGoal = createCommand(host, { asksAgain: true, failure: "Не удалось сохранить цель", keyField: false });
  const week = createRead(host, {
    url: () => myUrl("/api/my/week-stats"),
    parse: parseWeek,
    paint: renderMyWeek,
    notice: () => todayWeekNotice,
    failure: "Статистика недели не загрузилась",
  });

  /** Once a month on this device. */
  function celebrate(): void {
    // The city's business date decides, not the device's calendar: 2026-07-31 gives 2026-07.
    const month = host.city.businessDate().slice(0, 7);
    // In a preview the goal is someone else's, so it neither bursts nor uses up this device's
    // mark.
    if (host.state.portalAs || readStored(CELEBRATED_KEY) === month) return;
    // The mark comes first. If it cannot be stored there is no confetti, as otherwise each new
    // paint would set it off again.
    if (writeStored(CELEBRATED_KEY, month)) confettiBurst(todayGoal);
  }

  function renderMyWeek(stats: PortalWeekStats | undefined): void {
    const goal = stats?.goal;
    // A week without days gives its block nothing to show, but the goal beside it is still
    // painted.
    showBlock(todayWeek, stats?.days.length ? weekHtml(stats, host.city.businessDate()) : undefined);
    showBlock(todayGoal, goal && goalHtml(goal));
    // `toggle` returns whether the class is now on, so a reached goal calls `celebrate` at every
    // paint. The stored month is what keeps it to one burst.
    if (todayGoal.classList.toggle("is-done", goal !== undefined && isGoalReached(goal))) celebrate();
  }

  async function editMyGoal(): Promise<void> {
    if (refusesInPreview(host)) return;
    const example = moneyText(usualSum(150_000, host.city.currency()));
    const answer = await host.prompt({
      title: "Цель месяца",
      label: `Сколько хочешь заработать за месяц, ${currencySign()}. Пусто или 0 — убрать цель.`,
      value: moneyText(week.data?.goal?.monthly),
      unit: currencySign(),
      okText: "Сохранить",
      placeholder: `Например, ${example}`,
    });
    // An empty text passes, since it means removing the goal. Anything that is not text ends here
    // without a write.
    if (typeof answer !== "string") return;
    const typed = readMoney(answer);
    // A currency sign alone reads as 0, and would take the goal away.
    if ("problem" in typed || (answer.trim() && !/\d/.test(answer)))
      return host.toast(`Введи сумму числом, например ${example}`, "warn");
    // A 0 becomes null, which is how the server is told that there is no goal.
    const outcome = await saveGoal.send({ path: myUrl("/api/my/goal"), body: { monthly: typed.amount || null } });
    report(host, outcome, typed.amount ? "Цель поставлена — вперёд!" : "Цель убрана");
    // The goal is taken from the server's reply and not from what was typed. The other week
    // figures stay, so no second read is needed.
    if (outcome.kind === "accepted") week.amend((stats) => ({ ...stats, goal: parseGoal(outcome.reply.goal) }));
  }

  // Bound to the surrounding block, because the button inside is replaced whenever the goal is
  // painted.
  bindActions(host, todayGoal, { click: { "mygoal-edit": editMyGoal } });
  return week;
}
