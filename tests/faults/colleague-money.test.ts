// Records of money that several managers correct: expenses, products, shares.
import { expect, test, vi } from "vitest";
import type { DirectorPartner } from "../../contracts/director";
import { globals } from "../../lib/globals";
import { readBase64 } from "../../lib/screen/files/content";
import { chooseInto } from "../../lib/screen/files/intake";
import { catalogueOf } from "../../server/addon-products/records";
import { directorExpensesOf, ownersOf, payInsOf } from "../../server/director/records";
import { expenseRecord, expensesOf } from "../../server/expenses/records";
import { seededPicture } from "../../server/galleries/seed/pictures";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { ruleOf } from "../../server/penalties/rule";
import { expense } from "../../server/summary/summary.fixture";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { agree, at, PATIENTLY, press, pressTab, ready, type } from "./hands";

const TODAY = "2026-07-16";
const CITY = "severogorsk";
const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
const colleague = (server: InProcessServer) => server.api("owner");

/** The owner is the colleague here. */
const theirs = (text: string) => RegExp(`Виктор Лерант, сегодня [\\d:]+: ${text}`);

const PAY_IN = { partner: "owner", month: "2026-07", paid: 5000, mode: "add" };
/**
 * The city and kind that both the correction and the deletion of an expense send along.
 */
const EXPENSE = { city: CITY, kind: "expense" };
/**
 * Both expense cases insert their record under this fixed id, each into its own server. Before
 * `open` has done so, this gives undefined.
 */
const expenseOf = (server: InProcessServer) => expensesOf(cityOf(server)).find(({ id }) => id === "returned");
/**
 * Sends the whole stored expense with the change laid over it, so fields the colleague did not
 * touch go back with the values they have on the server.
 */
const correctExpense = (change: object) => (server: InProcessServer) =>
  colleague(server).send("PATCH", "/api/expenses/returned", { ...EXPENSE, ...expenseOf(server), ...change });

const BOOK_CARD = '.expense-card[data-id="returned"]';
/**
 * Set by `open` of the expense book case and called by `correctMeanwhile`. It lives outside both
 * because the reply held back in one step is released in another, so `open` must run first.
 */
let finishComment: () => Promise<void>;
/**
 * The order is the point of the case: the colleague's correction lands while the card still waits
 * for its comment to be saved, and only then is that reply let through.
 */
const correctMeanwhile = (change: object) => async (server: InProcessServer) => {
  await correctExpense(change)(server);
  await finishComment();
};

/**
 * The whole list of partners is sent, so leaving one out removes that partner. The change works on
 * a clone; editing the stored list directly would alter the world before the request is made.
 */
const sharesWith = (change: (partners: DirectorPartner[]) => DirectorPartner[]) => (server: InProcessServer) => {
  const partners = change(structuredClone(ownersOf(server.world).partners));
  return colleague(server).send("PUT", "/api/dir-config", { partners });
};

async function openOwners(server: InProcessServer) {
  const mounted = await mountScreen("dir", "owner", { server });
  await press("[data-ddbt-view=finance]");
  return mounted;
}

/**
 * Works out the path on each call from the last expense in the list, which is the one that `open`
 * has just added.
 */
const lastOwnersExpense = ({ world }: InProcessServer) => `/api/dir-expenses/${directorExpensesOf(world).at(-1)?.id}`;
/**
 * Date, amount and comment are repeated from the stored expense unless changed. The reason is
 * spread last, so it is the same for every correction.
 */
const correctOwnersExpense = (change: object) => (server: InProcessServer) => {
  const { date, amount, comment } = directorExpensesOf(server.world).at(-1) ?? {};
  const body = { date, amount, comment, ...change, reason: "Сверили с выпиской" };
  return colleague(server).send("PUT", lastOwnersExpense(server), body);
};
/**
 * Like the owners' expense, it edits the last record, repeating the stored amount and comment
 * unless one is changed.
 */
const correctPayIn = (change: object) => (server: InProcessServer) => {
  const { id, amount, comment } = payInsOf(server.world).at(-1) ?? {};
  return colleague(server).post("/api/dir-settlement/edit", { id, amount, comment, ...change });
};

/**
 * Sends the full rule with the change on top, so a new time leaves the stored amount in place.
 */
const changePenalty = (change: object) => (server: InProcessServer) =>
  colleague(server).send("PUT", "/api/system/unclosed-penalty-config", { ...ruleOf(server.world).config, ...change });

const productOf = ({ world }: InProcessServer) => catalogueOf(world)[0];
/**
 * The revision is read when the change is made, so the colleague writes against the current
 * product. Apart from it, only the changed fields are sent.
 */
const changeProduct = (change: object) => (server: InProcessServer) => {
  const { id, revision } = productOf(server) ?? {};
  return colleague(server).send("PATCH", `/api/addon-products/${id}`, { revision, ...change });
};

const FORMS: SharedForms = {
  "a returned expense": {
    // The rejected expense is put straight into the server's list before the page is mounted, and
    // its editor is opened by a global function without looking for a card.
    async open(server) {
      const record = expense("2026-07-16", 700, { id: "returned", approval: "rejected", comment: "Бумага" });
      expensesOf(cityOf(server)).push(record);
      const mounted = await mountScreen("expenses.dialogs", "manager", { server });
      await globals.openRejectedExpenseEditor(expenseRecord(cityOf(server), record));
      return mounted;
    },
    field: "#expenseForm [name=amount]",
    mine: { text: "1 000", held: 1000 },
    save: () => press("#expenseForm [type=submit]"),
    // Amount first, as the typed field, then the comment that `other` changes.
    held: (server) => [expenseOf(server)?.amount, expenseOf(server)?.comment],
    same: { change: correctExpense({ amount: 900 }), held: 900, shown: theirs("900") },
    other: { change: correctExpense({ comment: "Плёнка" }), held: "Плёнка" },
    gone: {
      change: (server) =>
        colleague(server).send("DELETE", "/api/expenses/returned", { ...EXPENSE, reason: "Двойная запись" }),
      said: /Этой записи больше нет/,
    },
  },
  "a sum in the expense book, typed while the card saves its comment": {
    async open(server) {
      expensesOf(cityOf(server)).push(expense(TODAY, 700, { id: "returned", approval: "pending" }));
      const mounted = await mountScreen("finance", "manager", { server });
      // The hold is set before the comment is typed, or its save could be answered at once. It
      // covers one PATCH, so the later save of the amount is not held back.
      const held = server.switches.holdReply({ method: "PATCH", times: 1 });
      await type(`${BOOK_CARD} [data-edit=comment]`, "Бумага");
      // Continues once the server has been reached by the comment's save. The amount is then typed
      // while the card is still saving.
      await held.hit;
      // Lets the reply through, waits until no card is marked as saving, then reloads so that the
      // page learns of the colleague's correction.
      finishComment = async () => {
        held.off();
        await vi.waitUntil(() => !at("[data-saving]"), PATIENTLY);
        await mounted.reload();
      };
      return mounted;
    },
    field: `${BOOK_CARD} [data-edit=amount]`,
    mine: { text: "990", held: 990 },
    insist: agree,
    // The second value is the category and not the comment, because the card itself is saving a
    // comment in this case.
    held: (server) => [expenseOf(server)?.amount, expenseOf(server)?.category],
    same: { change: correctMeanwhile({ amount: 950 }), held: 950, shown: /Виктор Лерант: «950 ₽»/ },
    other: { change: correctMeanwhile({ category: "Такси" }), held: "Такси" },
    gone: "the book shows no card without its expense",
  },
  "the owners' shares": {
    async open(server) {
      const mounted = await openOwners(server);
      await press("[data-dirb-pedit-toggle]");
      return mounted;
    },
    field: "[data-dirb-pedit-pct='1']",
    mine: { text: "35", held: 0.35 },
    // Pressing save is not enough here: the new shares also have to be agreed to.
    async save() {
      await press("[data-dirb-pedit-save]");
      await agree();
    },
    // The typed field has index 1, so it is the second partner's share, held as a fraction: 35
    // typed is 0.35. The label checked beside it is the first partner's, which shows that a change
    // to another partner survives as well.
    held({ world }) {
      const [first, second] = ownersOf(world).partners;
      return [second?.pct, first?.label];
    },
    same: {
      change: sharesWith(([first, second, ...rest]) => [first, { ...second, pct: 0.3 }, ...rest] as DirectorPartner[]),
      held: 0.3,
      shown: theirs("30 %"),
    },
    other: {
      change: sharesWith(([first, ...rest]) => [{ ...first, label: "Виктор" }, ...rest] as DirectorPartner[]),
      held: "Виктор",
    },
    gone: { change: sharesWith(([first]) => [first] as DirectorPartner[]), said: /Коллега убрал этого партнёра/ },
  },
  "a director's expense": {
    // The expense is created before the page opens, which makes it the last in the list and lets
    // the edit button be found by its id. The reason is filled in here, so `save` has only to
    // submit.
    async open(server) {
      await colleague(server).post("/api/dir-expenses", { date: TODAY, amount: 1500, comment: "Стол" });
      const mounted = await openOwners(server);
      await press(`[data-dir-expense-id="${directorExpensesOf(server.world).at(-1)?.id}"] [data-dir-expense-edit]`);
      await type("#dirExpenseEditDialog [name=reason]", "Нашёлся чек");
      return mounted;
    },
    field: "#dirExpenseEditAmount",
    mine: { text: "1 700", held: 1700 },
    save: () => press("#dirExpenseEditSubmit"),
    // With no expense in the list the fallback object gives two undefined values instead of
    // throwing.
    held({ world }) {
      const { amount, comment } = directorExpensesOf(world).at(-1) ?? {};
      return [amount, comment];
    },
    same: { change: correctOwnersExpense({ amount: 1600 }), held: 1600, shown: theirs("1600") },
    other: { change: correctOwnersExpense({ comment: "Стул" }), held: "Стул" },
    gone: {
      change: (server) => colleague(server).send("DELETE", lastOwnersExpense(server), { reason: "Внесено дважды" }),
      said: /Запись отменена — изменить её нельзя/,
    },
  },
  "a pay-in of an owner": {
    // The pay-in must exist before the page is mounted, since its edit button is found by the id
    // of the last record.
    async open(server) {
      await colleague(server).post("/api/dir-settlement", PAY_IN);
      const mounted = await openOwners(server);
      await press(`[data-dir-payment-id="${payInsOf(server.world).at(-1)?.id}"] [data-dirb-settle-edit]`);
      return mounted;
    },
    field: "#dirbSettleEditAmount",
    mine: { text: "5 500", held: 5500 },
    save: () => press("#dirbSettleEditSubmit"),
    held({ world }) {
      const { amount, comment } = payInsOf(world).at(-1) ?? {};
      return [amount, comment];
    },
    same: { change: correctPayIn({ amount: 6000 }), held: 6000, shown: theirs("6000") },
    other: { change: correctPayIn({ comment: "Наличными" }), held: "Наличными" },
    gone: {
      // Voids the record instead of deleting it, hence the words about a cancelled entry.
      change: (server) =>
        colleague(server).post("/api/dir-settlement/void", {
          id: payInsOf(server.world).at(-1)?.id,
          reason: "Не тот месяц",
        }),
      said: /Запись отменена — изменить её нельзя/,
    },
  },
  "the penalty for a day that was not closed": {
    // Switches the penalty on before the page is mounted, so the form opens with the rule enabled.
    async open(server) {
      await changePenalty({ enabled: true })(server);
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#systemStatusTabBtn");
      return mounted;
    },
    field: "#systemPenaltyAmount",
    mine: { text: "700", held: 700 },
    save: () => press("#systemPenaltySave"),
    // The amount is the typed field, the time the colleague's other one; both are read from the
    // single rule.
    held: ({ world }) => [ruleOf(world).config.amountRub, ruleOf(world).config.time],
    same: { change: changePenalty({ amountRub: 600 }), held: 600, shown: theirs("600") },
    other: { change: changePenalty({ time: "10:30" }), held: "10:30" },
    gone: "there is one rule",
  },
  "an add-on product": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#addonProductsTabBtn");
      await press(`[data-addon-edit="${productOf(server)?.id}"]`);
      return mounted;
    },
    field: "#addonProductForm [name=cost_minor]",
    mine: { text: "77", held: 7700 },
    save: () => press("#addonProductSave"),
    // The cost is held in hundredths: 77 typed becomes 7700, and the colleague's 8800 is shown as
    // 88.
    held: (server) => [productOf(server)?.cost_minor, productOf(server)?.name],
    same: { change: changeProduct({ cost_minor: 8800 }), held: 8800, shown: theirs("88") },
    other: { change: changeProduct({ name: "Магнит" }), held: "Магнит" },
    gone: "a product is only archived",
  },
};

testSharedForms(FORMS);

// The colleague's receipt is stored first, behind the page's back. The first attempt from the page
// is refused and leaves it in place; the second, made once the page shows that a receipt exists,
// replaces it.
test("two people attach a receipt to one payment of an owner, and the second sees the first before replacing it", async () => {
  const server = startInProcess();
  await colleague(server).post("/api/dir-settlement", PAY_IN);
  // Keeps the record from the server's own list, so later reads of `payIn.receipt` show what has
  // been stored since. A missing record fails the test here.
  const payIn = payInsOf(server.world).at(-1) ?? expect.unreachable();
  const mounted = await openOwners(server);
  // The number chooses both the picture and the name, so the colleague's file 0 and the page's
  // file 1 can be told apart.
  const picture = (place: number) =>
    new File([seededPicture(place).content], `чек ${place}.png`, { type: "image/png" });

  // The file input appears in the body only after the press, so it is waited for before the file
  // is handed to it.
  async function attach(place: number): Promise<void> {
    await press(`[data-dirb-settle-history-receipt="${payIn.id}"]`);
    const chooser = await vi.waitUntil(() => at<HTMLInputElement>("body > input[type=file]"), PATIENTLY);
    chooseInto(chooser, [picture(place)]);
  }

  const theirReceipt = { id: payIn.id, name: "чек 0.png", dataBase64: await readBase64(picture(0)) };
  // Makes sure the colleague's receipt was accepted; otherwise the refusal below would have
  // nothing to rest on.
  expect((await colleague(server).post("/api/dir-settlement-receipt", theirReceipt)).status).toBe(200);
  await attach(1);
  await expect.poll(() => mounted.toasts.join(), PATIENTLY).toContain("К этой выплате уже прикрепили другой чек");
  // The refused attempt must not have touched the stored receipt.
  expect(payIn.receipt?.name).toBe("чек 0.png");
  // The new label shows that the page now knows of the other receipt. Attaching again before that
  // could repeat the refused attempt.
  await ready(`[data-dirb-settle-history-receipt="${payIn.id}"][aria-label="Заменить чек"]`);
  await attach(1);
  await expect.poll(() => payIn.receipt?.name, PATIENTLY).toBe("чек 1.png");
});
