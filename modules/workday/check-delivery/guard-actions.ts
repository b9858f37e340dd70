/*
 * Carries out what the operator decides about a held check: an action on one guard event, approval
 * of several checks of one sender, or the closing of a delivery event. Each takes its target from
 * the data attributes of the pressed button and passes a question and a sending function to
 * decide. That function asks for the reason, sends, tells the outcome in a toast and has the inbox
 * read again. A sending function returns the success text and reports failure by throwing.
 */
import { whileDisabled } from "../../../lib/dom/dom";
import { globals } from "../../../lib/globals";
import { accepted, sendJson } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { asRecord, asText, errorMessage, parseJson } from "../../../lib/parse";
import { withSum } from "../../../lib/text";
import { engine, host, state } from "../page";
import { mayChangeDay } from "../write-right";
import { checkGuardGroupCandidates } from "./incident-rules";

const BLOCK_MINUTES = 15;
const NOTED = "Проверка зафиксирована";
const ACTION_FAILED = "Не удалось обработать чек";
/**
 * Stands in for an action that has no entry in the table below, so the question can still be
 * asked.
 */
const OTHER_ACTION = { title: "Обработать событие", label: "Комментарий", okText: "Сохранить", done: NOTED };

/**
 * The question for each action, together with the text shown after success. actOnGuardEvent splits
 * "done" off, because the prompt has no use for it.
 */
const ACTIONS = new Map([
  ["approve", { title: "Одобрить чек", label: "Почему чек безопасен?", okText: "Одобрить", done: NOTED }],
  ["reject", { title: "Отклонить чек", label: "Почему чек отклонён?", okText: "Отклонить", done: "Чек отклонён" }],
  [
    "block",
    {
      title: "Заблокировать отправителя",
      label: "Причина блокировки",
      okText: "Заблокировать",
      done: "Отправитель заблокирован",
    },
  ],
  [
    "unblock",
    {
      title: "Снять блокировку",
      label: "Почему блокировка снимается?",
      okText: "Разблокировать",
      done: "Блокировка снята",
    },
  ],
  ["ack", { title: "Отметить проверенным", label: "Что проверили?", okText: "Готово", done: NOTED }],
]);

async function runCheckGuardAction(eventKey: string, action: string, reason: string) {
  // The length of the block goes along only with "block"; for the other actions it is undefined.
  const command = { eventKey, action, reason, blockMinutes: action === "block" ? BLOCK_MINUTES : undefined };
  return accepted(await sendJson(server, "POST", "/api/check-guard/action", command), ACTION_FAILED);
}

interface Question {
  title: string;
  label: string;
  okText: string;
  placeholder?: string;
}

/** Without a reason nothing happens. The board is read again after a failure too: a request without an answer may have been applied. */
async function decide(button: HTMLElement, prompt: Question, send: (reason: string) => Promise<string>): Promise<void> {
  // Checked before the prompt opens, so nobody types a reason that could not be sent.
  if (!mayChangeDay()) return;

  // Turns the outcome into true or false for the prompt: a thrown error becomes a toast and false.
  async function attempt(reason: string): Promise<boolean> {
    try {
      host.toast(await send(reason), "success");
      return true;
    } catch (error) {
      host.toast(errorMessage(error, ACTION_FAILED), "error");
      return false;
    } finally {
      // Not awaited, so the prompt gets its answer without waiting for the list.
      void engine.loadCheckDeliveryInbox(true);
    }
  }

  await host.prompt({
    ...prompt,
    multiline: true,
    // An empty reason answers true without sending anything. Otherwise the pressed button stays
    // disabled during the attempt, which prevents a second start from it.
    send: async (reason) => !reason || whileDisabled([button], () => attempt(reason)),
  });
}

export async function actOnGuardEvent(button: HTMLElement): Promise<void> {
  const { checkGuardAction: action = "", checkGuardEvent: eventKey = "" } = button.dataset;
  const { done, ...prompt } = ACTIONS.get(action) ?? OTHER_ACTION;
  // Looked up before the question is asked, because the event may have left the inbox by the time
  // its name and sum are needed for the toast.
  const event = state._checkGuardInbox?.find((known) => known.eventKey === eventKey);
  await decide(button, prompt, async (reason) => {
    const { committed } = await runCheckGuardAction(eventKey, action, reason);
    // Approval alone does not mean that the money was recorded; that is said only when the reply
    // has committed set.
    const text = action === "approve" && committed ? "Чек проверен и записан в деньги" : done;
    if (!event || !["approve", "reject"].includes(action)) return text;
    return withSum(text, event.employeeName || event.identityDisplay, globals.formatMoney(event.amount));
  });
}

export async function approveSenderChecks(button: HTMLElement): Promise<void> {
  // The attribute holds text, so kind and value are read out of it defensively before they are
  // used to search.
  const { kind, value } = asRecord(parseJson(button.dataset.approveGuardGroup ?? null));
  const sender = { kind: asText(kind), value: asText(value) };
  // A function, because the inbox in the state is replaced by later reads and has to be searched
  // afresh each time.
  const waiting = () => checkGuardGroupCandidates(state._checkGuardInbox ?? [], sender);
  const candidates = waiting();
  if (!candidates.length) return;
  // Lives outside the sending function, so a second press with the same prompt continues where the
  // first stopped. candidates stays whole to give the total.
  const left = [...candidates];
  let approved = 0;
  const prompt = {
    title: `Одобрить чеки: ${candidates.length}`,
    label: "Почему эти чеки безопасны?",
    placeholder: "Например: сотрудник подтверждён, суммы сверены",
    okText: "Одобрить",
  };
  await decide(button, prompt, async (reason) => {
    // After a failure the next press goes on with the rest.
    for (let [next] = left; next; [next] = left) {
      const { eventKey } = next;
      try {
        await runCheckGuardAction(eventKey, "approve", reason);
        approved++;
      } catch (error) {
        // The inbox is read again before judging the failure. If the check still waits, the error
        // is thrown and the check stays first in the queue: a failure on the third of five says
        // "одобрено 2 из 5", and the next press starts with the third. If it has gone, it is
        // passed over without being counted.
        await engine.loadCheckDeliveryInbox(true);
        // One that waits no longer was decided by a colleague.
        if (waiting().some((event) => event.eventKey === eventKey))
          throw new Error(`${errorMessage(error, ACTION_FAILED)} · одобрено ${approved} из ${candidates.length}`);
      }
      // Reached after an approval or a passed-over check, never after a thrown error; without it
      // the loop would send the same check for ever.
      left.shift();
    }
    const done = `Одобрено чеков: ${approved}`;
    // With five candidates and four approved here, the text adds that the rest had been dealt with
    // already.
    return approved < candidates.length ? `${done} · остальные уже разобраны` : done;
  });
}

export async function resolveDeliveryEvent(button: HTMLElement): Promise<void> {
  const id = Number(button.dataset.resolveCheckDelivery);
  const label = "Что проверили и почему событие можно закрыть?";
  await decide(button, { title: "Закрыть событие", label, okText: "Закрыть" }, async (note) => {
    // The reply itself is not needed, but it still goes through accepted, so that a refusal is not
    // reported as success.
    accepted(await sendJson(server, "POST", "/api/check-delivery-inbox/resolve", { id, note }), "Не удалось закрыть");
    return "Событие закрыто и записано в журнал";
  });
}
