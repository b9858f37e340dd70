/** The buttons of a card, and the approval of all that waits. */
import type { ExpenseRecord } from "../../../contracts/expenses";
import { dottedDate } from "../../../lib/domain/dates";
import { approvedText, expenseName } from "../../../lib/domain/expenses";
import { globals } from "../../../lib/globals";
import { asNumber, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { isFailed, report } from "../../../lib/screen/outcome";
import { money, sum } from "../../../lib/screen/rail-figures";
import type { Book, RecordOf } from "../context";
import type { Writes } from "../writes";

const JUST_CHANGED = "Расход только что исправили — проверь его и реши заново";

export function bindRowActions(book: Book, writes: Writes, recordOf: RecordOf): void {
  const { host, page } = book;

  async function remove(shown: ExpenseRecord): Promise<void> {
    // `question` reads this variable and not `shown`, so after a conflict the title carries the
    // new sum and date.
    let record = shown;
    const question = () => {
      const label = `${money(record.amount)} · ${dottedDate(record.date)}`;
      return {
        title: `Удалить расход (${label})?`,
        detail:
          "Расход останется в аудите. Изменятся итоги только за дату этого расхода; отклонение — отдельное действие.",
      };
    };
    await host.danger({
      ...question(),
      okText: "Удалить расход",
      // Returns true when there is nothing more to ask. Otherwise it returns the question again,
      // filled from the record as it now stands, and the next call sends that newer record.
      async send(decision) {
        const deleted = `Расход удалён: ${expenseName(record)}, ${money(record.amount)}`;
        const outcome = await writes.remove(record, decision);
        const reading = book.reload();
        // The reload starts in any case, but is waited for only after a failure that got an
        // answer: the search in `book.data()` below needs the fresh list. With no answer from the
        // server, it goes by the list at hand.
        if (isFailed(outcome) && outcome.kind !== "unanswered") await reading;
        if (report(host, outcome, deleted)) return true;
        // A colleague may have corrected it, or deleted it as well.
        const present = book.data()?.[record.kind].items.find(({ id }) => id === record.id);
        record = present ?? record;
        return present ? question() : true;
      },
    });
  }

  async function act(action: string, button: HTMLElement): Promise<void> {
    const record = recordOf(button);
    if (record && action === "delete") return remove(record);
    if (!record || (action !== "approve" && action !== "reject")) return;
    // Only approval and rejection stop here. Deletion has already gone its own way, with a
    // question that names the sum and the date.
    if (book.isJustChanged(record.id)) return host.toast(JUST_CHANGED, "warn");
    const outcome = await writes.decide(record, action, button);
    // A conflict means that the card shows an outdated record, so the list is read again as after
    // a success. Other failures leave it as it is.
    if (report(host, outcome) || outcome.kind === "conflict") await book.reload();
  }

  async function approveAll(allCities: boolean): Promise<void> {
    const failed = (error: unknown) =>
      void host.toast(`Не удалось одобрить: ${errorMessage(error, "Ошибка")}`, "error");
    const waiting = await writes.waiting(allCities).catch(failed);
    // `failed` returns nothing, so a failed read ends here, already reported, and is not mistaken
    // for an empty list, which gets its own message below.
    if (!waiting) return;
    if (!waiting.length) return host.toast("Всё одобрено", "info");
    const question = allCities
      ? `Одобрить все ожидающие расходы во всех твоих городах (${waiting.length})?`
      : `Одобрить все ожидающие расходы в городе ${host.city.title()} (${waiting.length} на ${money(sum(waiting.map(({ amount }) => amount)))})?`;
    if (!(await host.confirm(question))) return;
    const outcome = await writes.approveAll(waiting, allCities);
    if (isFailed(outcome)) host.toast(`Не удалось одобрить: ${outcome.message}`, "error");
    // An outcome that is neither failed nor accepted ends without a word and without a reload.
    if (outcome.kind !== "accepted") return;
    // The server's count is the one told, and it may differ from the number asked about. Zero
    // gives a warning, not a success.
    const approved = asNumber(outcome.reply.approved);
    host.toast(approvedText(approved, waiting.length), approved ? "success" : "warn");
    await book.reload();
  }

  bindActions(host, page, {
    click: {
      action: act,
      "finb-approve-city": () => approveAll(false),
      "finb-approve-all": () => approveAll(true),
      "finb-files": (id) => globals.finbOpenFiles(id),
      "finb-resubmit": (_, button) => globals.openRejectedExpenseEditor(recordOf(button)),
    },
  });
}
