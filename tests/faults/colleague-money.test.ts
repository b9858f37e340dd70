// Records of money that several managers correct: expenses, products, shares.
import type { DirectorPartner } from "../../contracts/director";
import { globals } from "../../lib/globals";
import { catalogueOf } from "../../server/addon-products/records";
import { ownersOf } from "../../server/director/records";
import { expenseRecord, expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import type { InProcessServer } from "../../server/in-process";
import { expense } from "../../server/summary/summary.fixture";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press } from "./hands";

const CITY = "severogorsk";
const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
const colleague = (server: InProcessServer) => server.api("owner");

const EXPENSE = { city: CITY, kind: "expense" };
const expenseOf = (server: InProcessServer) => expensesOf(cityOf(server)).find(({ id }) => id === "returned");
const correctExpense = (change: object) => (server: InProcessServer) =>
  colleague(server).send("PATCH", "/api/expenses/returned", { ...EXPENSE, ...expenseOf(server), ...change });

const sharesWith = (change: (partners: DirectorPartner[]) => DirectorPartner[]) => (server: InProcessServer) => {
  const partners = change(structuredClone(ownersOf(server.world).partners));
  return colleague(server).send("PUT", "/api/dir-config", { partners });
};

const productOf = ({ world }: InProcessServer) => catalogueOf(world)[0];
const changeProduct = (change: object) => (server: InProcessServer) => {
  const { id, revision } = productOf(server) ?? {};
  return colleague(server).send("PATCH", `/api/addon-products/${id}`, { revision, ...change });
};

const FORMS: SharedForms = {
  "a returned expense": {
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
    held: (server) => [expenseOf(server)?.amount, expenseOf(server)?.comment],
    same: { change: correctExpense({ amount: 900 }), held: 900, shown: "Коллега: 900" },
    other: { change: correctExpense({ comment: "Плёнка" }), held: "Плёнка" },
    gone: {
      change: (server) =>
        colleague(server).send("DELETE", "/api/expenses/returned", { ...EXPENSE, reason: "Двойная запись" }),
      said: /Этой записи больше нет/,
    },
  },
  "the owners' shares": {
    async open(server) {
      const mounted = await mountScreen("dir", "owner", { server });
      await press("[data-ddbt-view=finance]");
      await press("[data-dirb-pedit-toggle]");
      return mounted;
    },
    field: "[data-dirb-pedit-pct='1']",
    mine: { text: "35", held: 0.35 },
    save: () => press("[data-dirb-pedit-save]"),
    held({ world }) {
      const [first, second] = ownersOf(world).partners;
      return [second?.pct, first?.label];
    },
    same: {
      change: sharesWith(([first, second, ...rest]) => [first, { ...second, pct: 0.3 }, ...rest] as DirectorPartner[]),
      held: 0.3,
      shown: "Коллега: 30 %",
    },
    other: {
      change: sharesWith(([first, ...rest]) => [{ ...first, label: "Виктор" }, ...rest] as DirectorPartner[]),
      held: "Виктор",
    },
    gone: { change: sharesWith(([first]) => [first] as DirectorPartner[]), said: /Коллега убрал этого партнёра/ },
  },
  "an add-on product": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await press("#addonProductsTabBtn");
      await press(`[data-addon-edit="${productOf(server)?.id}"]`);
      return mounted;
    },
    field: "#addonProductForm [name=cost_minor]",
    mine: { text: "77", held: 7700 },
    save: () => press("#addonProductSave"),
    held: (server) => [productOf(server)?.cost_minor, productOf(server)?.name],
    same: { change: changeProduct({ cost_minor: 8800 }), held: 8800, shown: /Виктор Астахов.*: 88/ },
    other: { change: changeProduct({ name: "Магнит" }), held: "Магнит" },
    gone: "a product is only archived",
  },
};

testSharedForms(FORMS);
