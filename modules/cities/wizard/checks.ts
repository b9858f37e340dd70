// What the server has found out about a city before it is created.
import type { CityIssueHelp, CityPreflightCheck, CityPreflightReply } from "../../../contracts/cities";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { chipHtml } from "../../../lib/screen/look/controls";
import type { Tone } from "../../../lib/screen/look/tone";
import { cityCreateFriendlyError, cityCreateLocalHelp } from "../help";
import { summaryHtml } from "./summary";
import "../progress.css";

/**
 * Three states: still running, no answer with the reason why, or the part of the server's reply
 * that is shown.
 */
export type Check = "running" | { failure: string } | Pick<CityPreflightReply, "ready" | "passed" | "checks">;

/**
 * Shown until the real checks arrive. The labels also serve as row keys, so they must differ from
 * each other.
 */
const RUNNING: readonly (readonly [label: string, detail: string])[] = [
  ["Данные города", "Проверяем название, код и часовой пояс"],
  ["Мини-ПК и Kestrum", "Проверяем очередь и сервисный ключ"],
  ["Telegram и боты", "Проверяем сессию и доступность участников"],
  ["ВКонтакте", "Проверяем токен и API"],
  ["Изображения", "Проверяем генераторы и Документы"],
];

const LOOK: Readonly<Record<CityPreflightCheck["status"], readonly [word: string, tone: Tone, icon: string]>> = {
  ready: ["Готово", "good", "circle-check"],
  warning: ["Внимание", "warn", "triangle-alert"],
  error: ["Нужно исправить", "bad", "circle-alert"],
  skipped: ["Пропущено", "muted", "minus"],
  running: ["Проверяем", "info", "loader-circle"],
};

/**
 * The empty steps make rowHtml fall back to the summary.
 */
const AGAIN = { summary: "Повторите проверку", steps: [] };

function helpFor({ id, detail, help }: CityPreflightCheck): Pick<CityIssueHelp, "summary" | "steps"> {
  // The server's own help wins. Without it the local help is used, except where that says the
  // problem is retried automatically: then the advice is just to check again.
  const local = cityCreateLocalHelp(detail, { checkId: id });
  return help ?? (local.autoRetry ? AGAIN : local);
}

function rowHtml(check: CityPreflightCheck): Html {
  const { id, label, status, detail } = check;
  // A status from the server that the table lacks is drawn as running, since taking apart an
  // undefined entry would throw.
  const [word, tone, icon] = LOOK[status] ?? LOOK.running;
  const isWrong = status === "error";
  // False for each status but error, and then no advice is drawn.
  const help = isWrong && helpFor(check);
  // An error gets its note even with an empty detail, because the friendly wording is asked for in
  // that case too. Of the advice, the first step is shown, or the summary if there are no steps.
  return html`<li data-key="${id}"><div><b>${label}</b>${(detail || isWrong) && html`<p class="note">${cityCreateFriendlyError(detail, false)}</p>`}
    ${help && html`<p class="field-error">Как исправить: ${help.steps[0] || help.summary}</p>`}</div>${chipHtml(word, tone, icon)}</li>`;
}

function rowsOf(check: Check): readonly CityPreflightCheck[] {
  // The string is handled first, since "in" would throw on it.
  if (check === "running") {
    return RUNNING.map(([label, detail]) => ({ id: label, label, detail, status: "running" }));
  }
  if ("checks" in check) return check.checks;
  // A check that got no answer becomes a single red row, so rowHtml needs no case for it. It
  // brings its own help, which helpFor then prefers.
  return [{ id: "crm", label: "Связь с CRM", status: "error", detail: check.failure, help: AGAIN }];
}

function headHtml(check: Check): Html {
  if (check === "running") {
    return summaryHtml({
      title: "Проверяем готовность",
      detail: "Ничего ещё не создаётся",
      tone: "info",
      icon: "loader-circle",
    });
  }
  // A failure has no "ready" at all and gets the same red heading as a reply that is not ready.
  // Past this point the reply is ready and "passed" can be read.
  if (!("ready" in check) || !check.ready) {
    const detail = "Исправьте красные пункты и повторите проверку";
    return summaryHtml({ title: "Создание не запущено", detail, tone: "bad", icon: "circle-alert" });
  }
  const detail = `${check.passed} проверок пройдено · подтвердите создание отдельной кнопкой`;
  return summaryHtml({ title: "Всё готово", detail, tone: "good", icon: "circle-check-big" });
}

export function checksHtml(check: Check): Html {
  // The heading and the rows are worked out from the same value, so they cannot show different
  // states.
  return html`${headHtml(check)}<ul class="city-stages">${rowsOf(check).map(rowHtml)}</ul>`;
}
