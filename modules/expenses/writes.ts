/** The book's writes. Each accepted one is shown at once and announced; none waits on the device. */
import type { DangerDecision } from "../../contracts/dialogs";
import type { ExpenseFields, ExpenseRecord } from "../../contracts/expenses";
import type { Reply } from "../../contracts/reply";
import { decidedFacts, EXPENSE_KINDS, enteredOf } from "../../lib/domain/expenses";
import { accepted, exchange, UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { announceExpenseChange, type ExpenseChange, onExpenseNotice } from "../../lib/net/expense-notice";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { type Command, createCommand, type Write } from "../../lib/screen/command";
import { type EqualRecord, equalExpenseText, sendBeside } from "../../lib/screen/equal-record";
import type { Outcome } from "../../lib/screen/outcome";
import type { Book } from "./context";
import { plainRows } from "./read/contract";

export type Writes = ReturnType<typeof createWrites>;

type Waiting = Pick<ExpenseRecord, "id" | "city" | "amount" | "date" | "category" | "comment">;

const FAILURE = "Не удалось сохранить расход";
const MEANT = {
  textFor: (equal: EqualRecord) => [equalExpenseText(equal), "Сохранить и этот?"].join(" "),
  okLabel: "Сохранить и этот",
  cancelLabel: "Не сохранять",
};

function pathOf({ id }: ExpenseRecord): string {
  return `/api/expenses/${encodeURIComponent(id)}`;
}

export function savedRecord({ item }: Reply, { city, kind }: ExpenseRecord): ExpenseRecord | undefined {
  return plainRows([item], city, kind)?.[0];
}

/** `onOthersChange`: the dialog, the approvals or another tab have changed an expense of the open city. */
export function createWrites(book: Book, onOthersChange: () => unknown) {
  const { host } = book;
  const command = createCommand(host, { failure: FAILURE });
  const commandWithProof = createCommand(host, { failure: FAILURE, limitMs: UPLOAD_LIMIT_MS });
  // A decision names the wanted state. With a key kept from a lost answer, a later equal press would pass for its repeat.
  const decisions = createCommand(host, { failure: FAILURE, keyField: false });
  let inFlight = 0;
  let isAnnouncing = false;

  function announce(change: ExpenseChange): void {
    isAnnouncing = true;
    announceExpenseChange(change);
    isAnnouncing = false;
  }

  async function send(write: Write, by = asRecord(write.body).proof ? commandWithProof : command): Promise<Outcome> {
    inFlight += 1;
    const outcome = await by.send(write);
    inFlight -= 1;
    return outcome;
  }

  async function change(action: string, record: ExpenseRecord, write: Write, by?: Command): Promise<Outcome> {
    const outcome = await send(write, by);
    if (outcome.kind !== "accepted") return outcome;
    const saved = savedRecord(outcome.reply, record);
    if (saved && saved.city === book.data()?.city) book.amend(saved);
    const { id, kind, city, date } = record;
    announce({ action, kind, id, city, date: saved?.date ?? date, previousDate: date });
    return outcome;
  }

  function newest(record: ExpenseRecord): ExpenseRecord {
    return book.data()?.[record.kind].items.find(({ id }) => id === record.id) ?? record;
  }

  async function approveAll(waiting: readonly Waiting[], allCities: boolean): Promise<Outcome> {
    const [city, data] = [host.city.code(), book.data()];
    const seen = Object.fromEntries(waiting.map((item) => [item.id, decidedFacts(item)]));
    const outcome = await send(
      allCities
        ? { path: "/api/expenses/approve-all-cities", body: { seen } }
        : { path: "/api/expenses/approve-all", body: { city, seen } },
      decisions,
    );
    if (outcome.kind !== "accepted") return outcome;
    for (const kind of EXPENSE_KINDS) {
      for (const date of data?.[kind].aggregates.pendingDates ?? []) announce({ action: "approve", kind, city, date });
    }
    return outcome;
  }

  onExpenseNotice(({ scopes }) => {
    if (!isAnnouncing && asRecords(scopes).some(({ city }) => city === host.city.code())) onOthersChange();
  }, host.signal);

  return {
    inFlight: () => inFlight,
    /**
     * The record goes whole, as it was read last. `before` names what the person has changed, with what they had seen there:
     * the rest may be older than a colleague's correction, and nobody's newer value is replaced unseen.
     */
    update: (
      record: ExpenseRecord,
      fields: Partial<ExpenseFields>,
      before: Partial<ExpenseFields>,
      why?: DangerDecision,
    ) =>
      sendBeside(host, MEANT, (beside) =>
        change("update", record, {
          path: pathOf(record),
          method: "PATCH",
          body: {
            city: record.city,
            kind: record.kind,
            ...enteredOf(newest(record)),
            ...fields,
            before,
            beside,
            ...why,
          },
        }),
      ),
    remove: (record: ExpenseRecord, decision: DangerDecision) => {
      const { amount, date } = record;
      return change("delete", record, {
        path: pathOf(record),
        method: "DELETE",
        body: { ...decision, before: { amount, date } },
      });
    },
    decide(record: ExpenseRecord, action: "approve" | "reject", control?: Element) {
      const approval = action === "approve" ? "approved" : "rejected";
      const body = { approval, ...decidedFacts(record), before: record.approval };
      return change(action, record, { path: `${pathOf(record)}/approval`, body, control }, decisions);
    },
    /** What waits by now, in the open city or in all of the person's: the book shows one page of one city. */
    async waiting(allCities: boolean): Promise<Waiting[]> {
      const answer = await exchange(host.transport, "/api/expenses/pending-all", { cache: "no-store" });
      const items = asRecords(accepted(answer, "Не удалось загрузить одобрения").items).map((item) => ({
        id: asText(item.id),
        city: asText(item.city),
        amount: asNumber(item.amount),
        date: asText(item.date),
        category: asText(item.category),
        comment: asText(item.comment),
      }));
      return items.filter(({ city }) => allCities || city === host.city.code());
    },
    approveAll,
  };
}
