import type { DangerDecision } from "../../../contracts/dialogs";
import type { Reply } from "../../../contracts/reply";
import { whileDisabled } from "../../../lib/dom/dom";
import { addDaysIso } from "../../../lib/domain/dates";
import { parseMoney } from "../../../lib/domain/money";
import { shiftsInWords } from "../../../lib/domain/shift-figures";
import { hasConflict } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { sendJson, UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { asNumber, asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";
import { namedShortfalls } from "../check-delivery/reconciliation";
import { elements, engine, host, state } from "../page";
import { mayChangeDay } from "../write-right";
import { hasFailed } from "../writes";
import { commitWorkDay, confirmed, DayConflict, DayMovedOn, noAnswer, TermsChanged, Unanswered } from "./commit";
import {
  buildShiftsPayload,
  type Ends,
  findIncompleteShiftRows,
  findInvalidAmount,
  findUntrained,
  incompleteRowsMessage,
  namedAtOnce,
  namedSecondFirstDays,
  namedWithoutCard,
  withEnds,
} from "./commit-rules";
import { closeButtons, notifyDayClosedOnce } from "./day-status";
import { type ChosenDay, captureDay, isDayClosed, isStillChosen } from "./open-day";
import {
  dropProposedEnd,
  focusField,
  goToNextLack,
  highlightPlanField,
  pointOutLacks,
  proposedEnds,
  showNote,
} from "./point-out";
import { hasOpenQuestions, settleTakings, wireTakings } from "./takings";
import { chooseTerms, TERMS_CHANGED, type TermsChoice } from "./terms";
import { confirmDay, hasNobodyBegun } from "./too-early";

const REOPEN_FAILED = "Не удалось открыть смену";

function requirePlan(day: ChosenDay): void {
  if (parseMoney(state.plan) > 0) return;
  void globals.openDayPlan({ ...day, focus: "city-plan" }).then((hasOpened) => hasOpened || highlightPlanField());
  throw new Error("Впиши план города — без него закрыть день нельзя");
}

/** Nobody has to add what the closing fills in by itself. */
function requireCompleteRows(ends: Ends): void {
  const problems = findIncompleteShiftRows(withEnds(state.rows, ends));
  if (!problems.length) return;
  pointOutLacks(problems);
  throw new Error(incompleteRowsMessage(problems));
}

function requireValidAmounts(): void {
  const amount = findInvalidAmount(state.rows);
  if (!amount) return;
  focusField(amount, amount.field);
  throw new Error(amount.message);
}

/** What was typed here while others changed it, only a person can settle, and the closing waits for that. */
function requireChoices(): void {
  const row = state.rows.find((each) => each._unsynced && hasConflict(each));
  if (!row) return;
  showNote(row);
  throw new Error(engine.pendingSaveError());
}

/** Without a network the day would stay open after all questions. */
function requireLineForAnswers(): void {
  if (navigator.onLine) return;
  if (!findIncompleteShiftRows(state.rows).length && !hasOpenQuestions()) return;
  throw new Error("Нет связи с сервером. Закрой смену, когда она вернётся");
}

/** A trainer need not be named, but whoever has taught somebody would go without their share. */
async function confirmUntrained(): Promise<boolean> {
  const untrained = findUntrained(state.rows);
  const [first] = untrained;
  if (!first) return true;
  const names = untrained.map(({ employee }) => employee).join(", ");
  let namesNow = false;
  const question = `Закрыть без стажировщика? Первый день: ${names}. Долю за обучение никто не получит.`;
  const closes = await host.confirm(question, {
    okLabel: "Закрыть без него",
    cancelLabel: "Указать",
    declined: () => {
      namesNow = true;
    },
  });
  // Only now the dialog is gone, and gives the focus away.
  if (namesNow) focusField(first, "trainee");
  return closes;
}

function confirmClosing(day: ChosenDay, ends: Ends): Promise<boolean> {
  const label = globals.formatDayShort(day.date);
  const count = buildShiftsPayload(state.rows).length;
  if (!count) {
    const question = `Закрыть смену за ${label} без выходов? В базе останется план города без карточек сотрудников.`;
    return confirmDay(day, question);
  }
  const question = `Закрыть смену за ${label}? В базу попадёт выходов: ${count}.`;
  // They are paid by the takings, and not every manager can open the day again.
  const shortfalls = namedShortfalls().join("; ");
  const atOnce = namedAtOnce(state.rows, globals.formatMoney).join("; ");
  const repeated = namedSecondFirstDays(state.rows).join("; ");
  const unknown = namedWithoutCard(state.rows, globals.findEmployeeByName).join(", ");
  const proposed = state.rows.flatMap(({ id, employee }) => (ends.has(id) ? `${employee} ${ends.get(id)}` : []));
  const doubts = [
    shortfalls && `Расхождение: ${shortfalls}. Сбор ниже чеков, а ЗП считается по сбору.`,
    atOnce && `Два выхода в одно время: ${atOnce}. Проверь, не одни ли это деньги.`,
    repeated && `Первый день уже был: ${repeated}. На этом выходе снова «П»: проверь уровень, по нему считается ЗП.`,
    unknown && `Нет в команде: ${unknown}. Проверь имя, на него начислится ЗП.`,
    // In a large city dozens of names, which must not hide the money.
    proposed.length > 0 && `Конец впишется сам: ${proposed.join(", ")}.`,
  ];
  return confirmDay(day, question, doubts.filter(Boolean).join("\n"));
}

/** The commit replaces the whole day, so it has to stand on the colleagues' newest rows and revision. */
async function catchUpWithServer(): Promise<void> {
  if ((await engine.flushWorkdayPending()) !== true) {
    requireChoices();
    const isRefused = state.rows.some((row) => hasFailed(row) && !row._retryableSaveError);
    const planWaits = engine.planNote()?.waitsFor ?? "server";
    if (isRefused || planWaits !== "server") throw new Error(engine.pendingSaveError());
    throw new Error("Не все правки сохранены. Проверь соединение и повтори закрытие.");
  }
  if ((await engine.mergeServerShifts(true)) !== true) {
    throw new Error("Не удалось сверить смену с сервером. Закрытие остановлено.");
  }
}

/** Whoever has turned to another day or city since would read it of that one. */
function tell(day: ChosenDay, text: string, tone: "success" | "error"): void {
  const about = isStillChosen(day) ? [] : [day.cityTitle, globals.formatDayShort(day.date)];
  host.toast([...about, text].join(" · "), tone);
}

/**
 * The reply, or without one what the day itself says: offered for closing again although it is closed, it looks like lost
 * work.
 */
async function learnOutcome<Answer extends Reply | undefined>(
  day: ChosenDay,
  write: Promise<Answer>,
  isDone: () => boolean,
  undone: string,
): Promise<Answer | Reply> {
  try {
    return await write;
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error;
  }
  host.toast("Сервер не ответил. Проверяю, что стало со сменой…", "warn");
  const isRead = await engine.mergeServerShifts(true);
  if (!isStillChosen(day)) throw new Error("Сервер не ответил. Открой этот день и проверь смену");
  if (isRead !== true) throw new Error("Проверить смену не удалось. Её состояние появится здесь, когда вернётся связь");
  if (!isDone()) throw new Error(undone);
  return { revision: state.dayRevision };
}

function offerNextPlan(closed: ChosenDay, reply: Reply): void {
  // An old day was corrected, or closed only now: nobody is on the way to the next shift.
  if (reply.nextPlanDate === null) return;
  const revision = asText(reply.revision ?? asRecord(reply.day).revision) || "closed";
  const key = [closed.city, closed.date, revision].join("|");
  if (key === state._nextPlanPromptKey) return;
  state._nextPlanPromptKey = key;

  const date = asText(reply.nextPlanDate) || asText(asRecord(reply.nextPlan).date) || addDaysIso(closed.date, 1);
  setTimeout(async () => {
    if (state.route !== "today" || !isStillChosen(closed)) return;
    const hasOpened = await globals.openDayPlan({ ...closed, date, afterClose: true }).catch(() => false);
    if (!hasOpened) host.toast("День закрыт. План следующей смены можно открыть в виджете плана.");
  });
}

/** What stood on the screen when the person agreed to close the day. */
interface Agreed {
  plan: number;
  ends: Ends;
}

async function settleAndCommit(
  day: ChosenDay,
  agreed: Agreed,
  triesLeft = 2,
  terms: TermsChoice = "ask",
): Promise<void> {
  requireLineForAnswers();
  if (navigator.onLine) await catchUpWithServer();
  if (!isStillChosen(day)) throw new Error("Город или дата изменились. Закройте нужный день после его загрузки.");
  // The merge may have brought a colleague's close, or the half-filled shift that a first check has just opened.
  if (isDayClosed()) return notifyDayClosedOnce();
  // Or a check that had been on its way.
  requireChoices();
  if (hasOpenQuestions()) {
    if (await settleTakings(day)) await settleAndCommit(day, agreed, triesLeft, terms);
    return;
  }
  requireCompleteRows(agreed.ends);
  const planNow = engine.planToClose();
  if (planNow !== agreed.plan) {
    const sum = globals.formatMoney(planNow);
    throw new Error(`План дня тем временем изменился: теперь ${sum}. Проверь его и закрой смену ещё раз`);
  }

  const commit = learnOutcome(
    day,
    commitWorkDay(terms, agreed.ends),
    isDayClosed,
    "Смена не закрылась. Закрой её ещё раз",
  );
  const reply = await commit.catch((error: unknown) => {
    if ((triesLeft > 0 && error instanceof DayMovedOn) || error instanceof TermsChanged) return error;
    throw error;
  });
  if (reply instanceof DayMovedOn) return settleAndCommit(day, agreed, triesLeft - 1, terms);
  if (reply instanceof TermsChanged) {
    const chosen = await chooseTerms(day, reply.changes);
    return chosen && settleAndCommit(day, agreed, triesLeft, chosen);
  }
  const isCounted = reply.count !== undefined;
  tell(day, isCounted ? `Смена закрыта · ${shiftsInWords(asNumber(reply.count))} в базе` : "Смена закрыта", "success");
  offerNextPlan(day, reply);
}

async function closeShift(): Promise<void> {
  if (state.route !== "today" || isDayClosed() || !mayChangeDay()) return;
  const day = captureDay();
  try {
    // Pressed before the day has come, when its plan and its shifts are not known to be missing.
    const isKnown = await engine.untilDayIsKnown();
    // Another name is still to be settled, and all questions name whose shifts these are.
    const isNameOpen = state.rows.some(({ _personBefore }) => _personBefore);
    if (isKnown && isNameOpen && navigator.onLine) await whileDisabled(closeButtons(), catchUpWithServer);
    if (state.route !== "today" || !isStillChosen(day)) return;
    if (!isKnown) throw new Error("Не удалось загрузить рабочий день");
    if (isDayClosed()) return notifyDayClosedOnce();
    const question = `Закрыть смену за ${globals.formatDayShort(day.date)}?`;
    if (hasNobodyBegun() && !(await confirmDay(day, question))) return;
    requirePlan(day);
    requireValidAmounts();
    requireChoices();
    requireLineForAnswers();
    const ends = await whileDisabled(closeButtons(), () => proposedEnds(day));
    requireCompleteRows(ends);
    if (!(await confirmUntrained()) || !(await settleTakings(day))) return;
    const plan = engine.planToClose();
    if (!(await confirmClosing(day, ends))) return;
    await whileDisabled(closeButtons(), () => settleAndCommit(day, { plan, ends }));
  } catch (error) {
    if (!(error instanceof DayConflict)) tell(day, errorMessage(error, "Ошибка"), "error");
  }
}

async function sendReopening(
  day: ChosenDay,
  { reason, proof }: DangerDecision,
  terms: TermsChoice = "ask",
): Promise<Reply | undefined> {
  const body = { city: day.city, date: day.date, reason, proof, terms };
  const limit = proof ? UPLOAD_LIMIT_MS : undefined;
  const answer = await sendJson(server, "POST", "/api/work-day/reopen", body, limit).catch(noAnswer);
  if (answer.reply.code !== TERMS_CHANGED) return confirmed(answer, REOPEN_FAILED);
  const chosen = await chooseTerms(day, answer.reply.changes);
  return chosen && sendReopening(day, { reason, proof }, chosen);
}

/** Their scores stay as they are, so a duel that a mistake has decided must be called off by somebody. */
function decidedDuels(): string {
  const decided = [...state.workdayDuels, ...state.workdayCityDuels].filter(
    ({ status, finishRequired }) => status === "settled" || finishRequired === true,
  );
  const names = decided.map(({ participants }) =>
    asRecords(participants)
      .map(({ name, cityName }) => asText(name ?? cityName))
      .join(" · "),
  );
  return names.join("; ");
}

/** They stay as well, though a correction may leave less than they were given for. */
function approvedBonuses(): string {
  const given = state.approvedBonuses.map(
    ({ name, amount }) => `${asText(name)}, ${globals.formatMoney(asNumber(amount))}`,
  );
  return given.join("; ");
}

async function reopenShift(): Promise<void> {
  if (state.route !== "today" || !mayChangeDay()) return;
  const day = captureDay();
  const [duels, bonuses] = [decidedDuels(), approvedBonuses()];
  const consequences = [
    "День снова станет редактируемым. Причина останется в Истории и Центре расхождений.",
    duels && `Счёт заруб этого дня уже зафиксирован, и правки его не изменят: ${duels}. Ошибочную отмени в Арене.`,
    bonuses && `Одобренные бонусы правки не изменят: ${bonuses}. Ошибочный отмени в Истории.`,
  ];
  await host.danger({
    title: `Открыть закрытую смену за ${globals.formatDayShort(day.date)}?`,
    detail: consequences.filter(Boolean).join(" "),
    okText: "Открыть смену",
    send: (decision) => whileDisabled([elements.reopenShiftButton], () => reopen(day, decision)),
  });
}

/** Answers whether the question is settled. */
async function reopen(day: ChosenDay, decision: DangerDecision): Promise<boolean> {
  try {
    const undone = "Смена осталась закрытой. Открой её ещё раз";
    const reply = await learnOutcome(day, sendReopening(day, decision), () => !isDayClosed(), undone);
    if (!reply) return false;
    tell(day, "Смена открыта — можно редактировать", "success");
    void engine.loadWorkDay();
    return true;
  } catch (error) {
    tell(day, errorMessage(error, REOPEN_FAILED), "error");
    return !isDayClosed();
  }
}

export function wireDayClosing(): void {
  wireTakings();
  for (const button of closeButtons()) button.addEventListener("click", closeShift);
  elements.reopenShiftButton.addEventListener("click", reopenShift);
  // Before the list, which leads to whatever field comes next.
  elements.betaList.addEventListener("keydown", goToNextLack, { capture: true });
  elements.betaList.addEventListener("focusout", dropProposedEnd);
}
