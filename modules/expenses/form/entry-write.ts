// The expense itself: what is asked before it is written, and the write.
import type { ConfirmOptions } from "../../../contracts/dialogs";
import type { ExpenseFields, ExpenseRecord } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { dottedDate } from "../../../lib/domain/dates";
import { enteredOf, expenseName } from "../../../lib/domain/expenses";
import { globals } from "../../../lib/globals";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { announceExpenseChange } from "../../../lib/net/expense-notice";
import { fetchExpenses } from "../../../lib/net/expenses";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { equalRecordNote } from "../../../lib/screen/equal-record";
import { isFailed, type Outcome, refusal } from "../../../lib/screen/outcome";
import { says } from "../../../lib/screen/unheard";
import { plainRows } from "../read/contract";
import { correctionOf, type Draft, differs, knownOf, rejectedTwin, type SentCreation, unseenTwins } from "./draft";

/** "unchanged": a correction whose record already is as the form says. Nothing: the person thought better of it. */
type EntryResult = Outcome | "unchanged" | undefined;

/** One press of «Сохранить». */
interface Press {
  /** Nothing is written once this fails. */
  isCurrent(): boolean;
  /** The last step before the expense leaves. Answers whether it still may. */
  leaving(): Promise<boolean>;
  /** What the form began with turned out to be saved, and the person has typed the next expense over it. */
  parting(earlierId: string): Promise<void>;
}

const savedId = (reply: Reply) => asText(asRecord(reply.item).id);
const proves = (reply: Reply) => reply.ok === true && savedId(reply) !== "";

/** The whole book: the page on screen may hold neither the record nor its rejected twin. */
export async function readBook(host: Host, draft: Draft): Promise<ExpenseRecord[]> {
  const { ok, items, error, _error } = await fetchExpenses(host.transport, draft.city, draft.kind);
  const book = ok === true ? plainRows(items, draft.city, draft.kind) : undefined;
  if (book) return book;
  throw new Error(error || asText(_error) || "Не удалось проверить исходные расходы");
}

/**
 * The lost attempt that has made the record. Some servers answer any repeat of a key with what its first attempt has made,
 * whatever the repeat says.
 */
function arrivedBefore({ unanswered }: Draft, sent: SentCreation, outcome: Outcome): SentCreation | undefined {
  const saved = outcome.kind === "accepted" ? asRecord(outcome.reply.item) : {};
  const isSaved = ({ amount, date }: SentCreation) => says(saved, { amount, date });
  return isSaved(sent) ? undefined : unanswered.find(isSaved);
}

export function createEntryWriter(host: Host) {
  const failure = "Не удалось сохранить расход";
  const createExpense = createCommand(host, { failure });
  // A reason may come with a screenshot.
  const updateExpense = createCommand(host, { failure, keyField: false, limitMs: UPLOAD_LIMIT_MS });

  function settle(draft: Draft, values: SentCreation, outcome: Outcome, before?: ExpenseRecord): Outcome {
    if (outcome.kind === "unanswered") draft.unanswered.push(values);
    if (outcome.kind !== "accepted") return outcome;
    const isOwn = draft.isOwn || !before;
    Object.assign(draft, {
      editId: savedId(outcome.reply),
      hasWritten: true,
      isOwn,
      ...(!before && { shown: values }),
    });
    const { city, kind, editId: id } = draft;
    const action = before ? "update" : "create";
    announceExpenseChange({ action, kind, id, city, date: values.date, previousDate: before?.date });
    return outcome;
  }

  function sendNew({ city, kind, clientKey: key }: Draft, values: SentCreation): Promise<Outcome> {
    return createExpense.send({ path: "/api/expenses", key, about: key, body: { city, kind, ...values }, proves });
  }

  /** An attempt whose answer was lost did get in, and the form has changed since. Its repeat tells the record's id. */
  async function findLostCreation(draft: Draft): Promise<SentCreation | undefined> {
    for (const values of draft.unanswered) {
      const outcome = await sendNew(draft, values);
      if (outcome.kind !== "accepted") continue;
      settle(draft, values, outcome);
      return values;
    }
    return undefined;
  }

  /** Either answer decides what becomes of the expense, so whoever merely closes the question has to be asked again. */
  async function decide(question: string, labels: ConfirmOptions, unanswered: string): Promise<boolean> {
    let isNo = false;
    const declined = () => {
      isNo = true;
    };
    const isYes = await host.confirm(question, { ...labels, declined });
    if (isYes || isNo) return isYes;
    throw new Error(unanswered);
  }

  function meansEarlier(question: string): Promise<boolean> {
    const labels = { okLabel: "Исправить прежний", cancelLabel: "Записать новый" };
    return decide(question, labels, "Сохрани ещё раз и выбери: исправить прежний расход или записать новый");
  }

  function meansAnother(
    { city }: Draft,
    { amount, date }: ExpenseFields,
    latest: Record<string, unknown>,
  ): Promise<boolean> {
    const [sum, day, note] = [globals.formatCityMoney(amount, city), dottedDate(date), equalRecordNote(latest)];
    const question = latest.isOther
      ? `Такая же сумма ${sum} за ${day} уже записана${note}. Записать и этот расход?`
      : `Такой же расход на ${sum} за ${day} уже записан${note}. Записать ещё один?`;
    const labels = { okLabel: "Записать ещё один", cancelLabel: "Не записывать" };
    return decide(question, labels, "Сохрани ещё раз и выбери, нужен ли второй такой же расход");
  }

  /**
   * Two people may have the same receipt before them, or one person two tabs. `twins` are the equal expenses in the book; the
   * server refuses the write for one that came since.
   */
  async function writeBeside(
    draft: Draft,
    values: ExpenseFields,
    twins: readonly object[],
    write: () => Promise<EntryResult>,
  ): Promise<EntryResult> {
    const [latest] = asRecords(twins);
    if (latest && !(await meansAnother(draft, values, latest))) return undefined;
    draft.beside = [...draft.beside, ...asRecords(twins).map(({ id }) => asText(id))];
    const result = await write();
    const unseen = typeof result === "object" && isFailed(result) ? asRecords(result.reply.twins) : [];
    return unseen.length ? writeBeside(draft, values, unseen, write) : result;
  }

  /** The form began with an expense that is in the book after all. The person may have typed the next one over it. */
  async function askWhichIsMeant(draft: Draft, { amount, date }: ExpenseFields, press: Press): Promise<void> {
    const question = `Расход на ${globals.formatCityMoney(amount, draft.city)} за ${dottedDate(date)} уже сохранён. Исправить его вместо создания второй записи?`;
    const { editId } = draft;
    // Without an answer, the next press begins where this one did.
    Object.assign(draft, { editId: "", hasWritten: false });
    if (await meansEarlier(question)) {
      Object.assign(draft, { editId, hasWritten: true });
      // The new files are its own now, whatever becomes of the correction.
      await press.leaving();
      return;
    }
    await press.parting(editId);
    const beside = [...draft.beside, editId];
    Object.assign(draft, { clientKey: newClientKey(), restored: undefined, unanswered: [], beside });
  }

  async function correct(draft: Draft, values: ExpenseFields, record: ExpenseRecord, { isCurrent, leaving }: Press) {
    const { changes, before, present } = correctionOf(values, record, knownOf(draft, record));
    if (!Object.keys(changes).length) {
      // An update whose answer was lost has arrived after all.
      if (draft.unanswered.some((sent) => !differs(sent, record))) draft.hasWritten = true;
      return "unchanged";
    }
    // Then the server refuses it, and nobody is asked about a sum that they have not been shown.
    const isOvertaken = !isCanonicallyEqual(before, present);
    const [from, to] = [record.amount, values.amount].map((amount) => globals.formatCityMoney(amount, draft.city));
    const grounds =
      !isOvertaken && (changes.amount ?? record.amount) < record.amount
        ? await host.danger({
            title: "Уменьшить расход?",
            detail: `${expenseName(record)}: ${from} → ${to}. После изменения расход снова потребует одобрения.`,
            okText: "Уменьшить и отправить",
          })
        : {};
    if (!grounds || !isCurrent() || !(await leaving())) return undefined;
    const path = `/api/expenses/${encodeURIComponent(record.id)}`;
    // Whole, as it was read just now. By `before` the server knows what of it the person has changed.
    const body = {
      city: draft.city,
      kind: draft.kind,
      ...enteredOf(record),
      ...changes,
      before,
      beside: draft.beside,
      ...grounds,
    };
    const outcome = await updateExpense.send({ path, method: "PATCH", body, proves });
    if (outcome.kind === "accepted") draft.shown = values;
    return settle(draft, { ...enteredOf(record), ...changes }, outcome, record);
  }

  function wantsTwin({ amount, date, city }: ExpenseRecord): Promise<boolean> {
    const question = `Уже есть отклонённый расход на ${globals.formatCityMoney(amount, city)} за ${dottedDate(date)}? Исправить его и отправить повторно вместо создания второй записи.`;
    return meansEarlier(question);
  }

  return async function writeEntry(draft: Draft, values: ExpenseFields, press: Press): Promise<EntryResult> {
    const { isCurrent } = press;
    const book = await readBook(host, draft);
    // After a lost answer the record may exist, and turning to its twin would make two.
    const isFresh = isCurrent() && !draft.editId && !draft.unanswered.length;
    const twins = isFresh ? unseenTwins(book, draft, values) : [];
    const rejected = isFresh && !twins.length && rejectedTwin(book, values);
    if (rejected && (await wantsTwin(rejected)) && isCurrent()) draft.editId = rejected.id;
    if (!isCurrent()) return undefined;
    if (draft.editId) {
      const record = book.find(({ id }) => id === draft.editId);
      if (!record) return { ...refusal("Исходный расход не найден — обнови страницу"), status: 404 };
      return writeBeside(draft, values, [], () => correct(draft, values, record, press));
    }
    let arrived: SentCreation | undefined;
    const outcome = await writeBeside(draft, values, twins, async () => {
      if (!isCurrent() || !(await press.leaving())) return undefined;
      const sent = { ...values, beside: draft.beside };
      const answer = await sendNew(draft, sent);
      arrived = arrivedBefore(draft, sent, answer);
      return settle(draft, arrived ?? sent, answer);
    });
    const isKeyUsed = typeof outcome === "object" && isFailed(outcome) && outcome.code === "IDEMPOTENCY_KEY_REUSED";
    if (isKeyUsed) arrived = await findLostCreation(draft);
    if (!arrived) return outcome;
    if (draft.restored) await askWhichIsMeant(draft, arrived, press);
    return writeEntry(draft, values, press);
  };
}
