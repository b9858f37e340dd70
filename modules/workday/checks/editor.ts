// A manager corrects or deletes a recorded check in its own line. Both go through the outbox, also online.
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { accepted } from "../../../lib/net/api";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { asNumber, asText, errorMessage } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import {
  askCorrectedAmount,
  beginCorrection,
  type Correction,
  readByPhotographer,
} from "../../../lib/screen/check-correction";
import { readMoney } from "../../../lib/screen/money-field";
import { isFailed, report } from "../../../lib/screen/outcome";
import { withSum } from "../../../lib/text";
import { holdCorrection } from "../open-correction";
import { engine, host, state } from "../page";
import { mayChangeDay } from "../write-right";
import { money } from ".";

const DELETION = { method: "DELETE", operation: "check.delete", title: "Удаление чека" };
const EDIT = { method: "PATCH", operation: "check.edit", title: "Правка чека" };

async function queue(kind: typeof EDIT, correction: Correction, fields: object): Promise<string> {
  const body = { ...fields, ...correction.expectations(), check_id: correction.id };
  if (!engine.offlineDayReady())
    throw new Error("Загрузите исходный рабочий день с интернетом. Правка осталась в форме");
  const response = await engine.queueCommand({
    ...kind,
    path: `/api/checks/${encodeURIComponent(correction.id)}`,
    body,
  });
  const reply = accepted({ response, reply: await host.transport.readJsonSafe(response) }, "Правка не подтверждена");
  return asText(reply.clientKey);
}

/** Answers whether it got through. */
async function tellAnswer(key: string, done: string, waits: string): Promise<boolean> {
  const outcome = await answerTo(host, { kind: "queued", key }, AT_ONCE_MS);
  // The next correction stands on the amount that is there now.
  if (isFailed(outcome)) await engine.loadCityChecks({ live: true });
  return report(host, outcome, done, waits);
}

async function deleteCheck({ dataset }: HTMLElement): Promise<void> {
  const { deleteCheckAdm = "", amount, employee = "" } = dataset;
  let correction = beginCorrection(deleteCheckAdm, asNumber(amount));
  const question = () => ({
    title: "Удалить чек?",
    detail: `${[employee.trim(), money(correction.amount)].filter(Boolean).join(" · ")}. Чек останется в списке красным, причина и автор попадут в историю изменений. ${readByPhotographer(employee)}`,
  });
  await host.danger({
    ...question(),
    okText: "Удалить чек",
    async send(decision) {
      const done = withSum("Чек удалён", employee, money(correction.amount));
      const waits = "Удаление сохранено на устройстве — ожидает подтверждения сервера";
      if (await tellAnswer(await queue(DELETION, correction, decision), done, waits)) return true;
      // A colleague may have corrected it, or deleted it as well.
      const present = state._dayChecksData?.items.find(({ id }) => String(id) === deleteCheckAdm);
      if (!present || present.voided) return true;
      correction = beginCorrection(deleteCheckAdm, present.amount);
      return question();
    },
  });
}

/**
 * The whole amount that was typed; 0 for a cancelled edit. A number field would take a pasted «1 500,50 ₽» for nothing, or
 * for another sum, and would count up and down under a mouse's wheel.
 */
function typedAmount(editor: HTMLElement, shown: number, employee: string): Promise<number> {
  paint(
    editor,
    html`<input class="input" type="text" maxlength="20" autocomplete="off" inputmode="numeric" enterkeyhint="done"
      aria-label="${["Новая сумма чека", employee].filter(Boolean).join(" · ")}" value="${shown}">`,
  );
  const input = editor.querySelector("input");
  if (!input) return Promise.resolve(0);
  input.focus();
  return new Promise((resolve) => {
    function save({ isLeft = false } = {}): void {
      const typed = readMoney(input?.value ?? "");
      if ("problem" in typed) host.toast(typed.problem, "error");
      if ("amount" in typed || isLeft) resolve("amount" in typed ? typed.amount : 0);
    }
    input.addEventListener("keydown", (event) => {
      // The card's own keys walk from field to field.
      event.stopPropagation();
      if (event.key !== "Enter" && event.key !== "Escape") return;
      event.preventDefault();
      if (event.key === "Enter") save();
      else resolve(0);
    });
    // Half an amount is no correction: a line that leaves the page also loses the focus, and whoever looks the sum up in
    // another window comes back to the same field.
    function left(): void {
      if (!input?.isConnected) resolve(0);
      else if (document.activeElement !== input) save({ isLeft: true });
    }
    input.addEventListener("blur", () => setTimeout(left));
  });
}

/** The editor lies over the amount and leaves it in place, so the line's repaints never meet it. */
async function editCheck(button: HTMLButtonElement): Promise<void> {
  const cell = button.closest("[data-check-row]")?.querySelector("[data-check-amount]");
  if (!cell || cell.querySelector(".check-editor")) return;
  const { editCheckAdm = "", amount: shown, employee = "" } = button.dataset;
  const correction = beginCorrection(editCheckAdm, asNumber(shown));
  const editor = cell.appendChild(Object.assign(document.createElement("span"), { className: "check-editor" }));
  try {
    const amount = await typedAmount(editor, correction.amount, employee.trim());
    if (editor.contains(document.activeElement)) button.focus();
    paint(editor, html`${money(amount > 0 ? amount : correction.amount)}`);
    const fields = await askCorrectedAmount(
      host,
      correction,
      amount,
      `${employee.trim() || "Чек"}: ${money(correction.amount)} → ${money(amount)}`,
      `Причина попадёт в историю. ${readByPhotographer(employee)}`,
    );
    if (!fields) return;
    paint(editor, html`Сохраняю…`);
    const key = await queue(EDIT, correction, fields);
    const waits = "Правка сохранена на устройстве — ожидает подтверждения сервера";
    void tellAnswer(key, withSum("Чек исправлен", employee, money(amount)), waits);
  } catch (error) {
    if (correction.isSameActor()) host.toast(errorMessage(error, "Правка не подтверждена"), "error");
  } finally {
    editor.remove();
    // The checks that arrived meanwhile were held back for the editor's sake.
    void engine.loadCityChecks({ live: true });
  }
}

/** As whoever presses something else does. */
function leaveEditor(): boolean {
  const editor = document.querySelector(".check-editor");
  editor?.querySelector("input")?.blur();
  return editor !== null;
}

/** True when the click was on a check's pencil or bin. */
export function handleAdminCheckEdit(event: Event): boolean {
  const button = closest(event, "[data-edit-check-adm], [data-delete-check-adm]");
  if (!(button instanceof HTMLButtonElement)) return false;
  if (!mayChangeDay()) return true;
  if (button.hasAttribute("data-delete-check-adm")) void deleteCheck(button);
  else holdCorrection({ over: editCheck(button), finish: leaveEditor });
  return true;
}
