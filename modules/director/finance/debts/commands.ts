// The writes to the debts. After a lost answer the ledgers are read at once.
import type { DebtLedgerKey } from "../../../../contracts/director";
import { asRecord, asText } from "../../../../lib/parse";
import { createCommand } from "../../../../lib/screen/command";
import { isFailed, type Outcome } from "../../../../lib/screen/outcome";
import { foundText, says } from "../../../../lib/screen/unheard";
import { ddbtParseSigned } from "../amounts";
import { createBookWrite, KNOWN } from "../book-write";
import type { Finance } from "../context";
import { ledgerTitle } from "./markup";

const DEBTS = "/api/dir/debts";

/**
 * The sign of `amount` tells the kind of operation: above zero the debt grows, below zero it is
 * paid off.
 */
interface NewOperation {
  ledger: DebtLedgerKey;
  date: string;
  amount: number;
  comment: string;
}

const notSaved = (message: string) => `Не сохранилось: ${message}`;

/**
 * New operations go through the book write, which can recognise a repeat after a lost answer;
 * deletions and starting debts go through the plain command. Except for a repeat, which `record`
 * handles itself, the outcomes end in `conclude`.
 */
export function createDebtCommands(finance: Finance) {
  const { host, reads } = finance;
  const command = createCommand(host, { failure: "Ошибка", keyField: false });
  const book = createBookWrite<NewOperation>(host, {
    path: DEBTS,
    name: "dir-debt",
    fields: ["ledger", "date", "amount", "comment"],
    keyField: false,
    keyHeaders: ["Idempotency-Key"],
    // An operation that is on screen is not voided, and nothing is read. Otherwise the ledgers are
    // read again, and it counts as voided when that read succeeded and still does not list it.
    // `isListed` is undefined without ledgers, hence the comparison with false.
    async isVoided({ id }, { ledger }) {
      const isListed = () => reads.data.dirDebts?.ledgers[ledger].items.some((item) => String(item.id) === asText(id));
      return !isListed() && (await reads.loadDirDebts()) && isListed() === false;
    },
    listed: ({ ledger, date, amount, comment }) => ({
      path: DEBTS,
      shown: reads.data.dirDebts,
      // The reply holds both ledgers; this narrows the search to the one written to, as `isSame`
      // does not compare the ledger.
      partOf: ({ ledgers }) => asRecord(ledgers)[ledger],
      isSame: (item) => says(item, { date, amount, comment }),
    }),
  });
  const isReadOnly = () => finance.isReadOnly(reads.data.dirDebts);

  // An ignored outcome leaves everything as it is. Any other one is told first and followed by a
  // read of the ledgers, after failures too, since the write may have landed.
  async function conclude(outcome: Outcome, success: string, failure = notSaved, accepted?: () => void): Promise<void> {
    if (outcome.kind === "ignored") return;
    if (isFailed(outcome)) host.toast(failure(outcome.message), "error");
    else {
      // Runs before the read, so the form is emptied without waiting for it.
      accepted?.();
      host.toast(outcome.kind === "accepted" ? foundText(outcome, success) : success, "success");
    }
    await reads.loadDirDebts();
  }

  async function record(body: NewOperation, accepted: () => void): Promise<void> {
    // The total the person had on screen when submitting; undefined while the ledgers are not
    // loaded.
    const expectedTotal = reads.data.dirDebts?.ledgers[body.ledger].total;
    const { outcome, isKnown } = await book.record(body, { expectedTotal });
    if (outcome.kind === "accepted") book.settle(body);
    // The operation was already recorded by an earlier attempt: the form is emptied as after a
    // success, but the person gets a warning, because a second equal operation may have been
    // meant. The read is not awaited here.
    if (isKnown) {
      accepted();
      host.toast(KNOWN, "warn");
      return void reads.loadDirDebts();
    }
    await conclude(outcome, body.amount > 0 ? "Записано: долг вырос" : "Погашение записано", notSaved, accepted);
  }

  async function remove(id: string, control: HTMLElement): Promise<void> {
    if (isReadOnly()) return;
    // The label comes from the `data-ddbt-label` of the row's button, so the question names the
    // operation as the feed shows it.
    const question = `Удалить операцию долга? ${control.dataset.ddbtLabel}`;
    if (!(await host.confirm(question, { danger: true, okLabel: "Удалить" }))) return;
    const write = { path: `${DEBTS}/${encodeURIComponent(id)}`, method: "DELETE", control } as const;
    await conclude(await command.send(write), "Операция удалена", (message) => `Не удалилось: ${message}`);
  }

  async function changeStart(key: DebtLedgerKey): Promise<void> {
    const ledger = reads.data.dirDebts?.ledgers[key];
    if (!ledger || isReadOnly()) return;
    const title = `Стартовый долг «${ledgerTitle(key, ledger)}», целые рубли:`;
    const answer = await host.prompt({ title, value: String(ledger.start), unit: "₽" });
    // Both starts are always sent, so the other one is taken as late as can be.
    const ledgers = reads.data.dirDebts?.ledgers;
    if (answer === null || !ledgers) return;
    const start = ddbtParseSigned(answer);
    // Tested for NaN and not for falsiness, because 0 is a valid starting debt.
    if (Number.isNaN(start)) return host.toast("Сумма не распознана — нужно число в рублях", "warn");
    const starts = { kantora: ledgers.kantora.start, kardo: ledgers.kardo.start };
    // `before` holds the start that the prompt showed for the edited ledger and the latest one for
    // the other. With kantora at 1000 and kardo changed from 500 to 800, the body is 1000 and 800,
    // and `before` is 1000 and 500.
    const body = { ...starts, [key]: start, before: { ...starts, [key]: ledger.start } };
    await conclude(await command.send({ path: `${DEBTS}/start`, method: "PUT", body }), "Старт леджера обновлён");
  }

  return { isReadOnly, record, remove, changeStart };
}
