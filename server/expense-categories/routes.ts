/*
 * Lists, adds and changes the expense categories, one catalogue for all cities. Management may
 * read it, while both writes ask for managesUsers. No route deletes a category: it is switched off
 * through its active flag, and the list then leaves it out unless all=1 is asked for. Names from
 * either write pass the same reading and the same search for a twin, and both writes leave an
 * entry in the audit trail.
 */
import type { ExpenseCategoriesReply, ExpenseCategory } from "../../contracts/expense-files";
import { categoryKey, MAX_CATEGORY_LENGTH, NO_CATEGORY } from "../../lib/domain/expenses";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isManagement, managesUsers, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { categoriesOf, renameCategory } from "./records";

const trail = auditTrail<ExpenseCategory>({
  entity: "expense_category",
  right: isManagement,
  describe: ({ id, name, active }) => ({
    id,
    city: null,
    fields: { name, active },
    target: { route: "settings", recordLabel: name },
  }),
});

function findCategory({ world, input }: Call) {
  const category = categoriesOf(world).find(({ id }) => id === input.id);
  if (!category) throw new Refusal(404, "Категория не найдена");
  return { city: null, category };
}

function readName({ world, input }: Call, own?: ExpenseCategory): string {
  // Spaces are evened out before the checks, so that "Office   rent" cannot stand beside "Office
  // rent".
  const name = readText(input.name, "Название", MAX_CATEGORY_LENGTH).trim().replace(/\s+/g, " ");
  // The book counts expenses without a category under the dash, and the star stands for all of them.
  if (["", NO_CATEGORY, "*"].includes(name)) throw new Refusal(400, "Укажи название категории");
  // The category being changed is skipped, so it can be saved under its own name. Those switched
  // off are compared too, so their names stay taken.
  if (categoriesOf(world).some((other) => other !== own && categoryKey(other.name) === categoryKey(name))) {
    throw new Refusal(409, "Такая категория уже есть");
  }
  return name;
}

export const routes = [
  read("GET /api/expense-categories", {
    who: isManagement,
    find: noCity,
    reply: ({ world, account, input }): ExpenseCategoriesReply => ({
      ok: true,
      items: categoriesOf(world).filter(({ active }) => active || input.all === "1"),
      canManage: managesUsers(account) && !account.rights.read_only_admin,
    }),
  }),
  write("POST /api/expense-categories", {
    who: managesUsers,
    find: noCity,
    apply(call) {
      const categories = categoriesOf(call.world);
      // The new category goes to the end: after 9 others it gets 10. This holds as long as nothing
      // is taken out of the list.
      const item = { name: readName(call), id: newId(call.world), sortOrder: categories.length + 1, active: true };
      categories.push(item);
      trail.created(call, item, { action: "expense_category.create" });
      return { ok: true, item };
    },
  }),
  write("PATCH /api/expense-categories/:id", {
    who: managesUsers,
    find: findCategory,
    apply(call, { category }) {
      // A field that was not sent keeps its value. The default covers undefined only, so a null is
      // refused below.
      const { active = category.active } = call.input;
      if (typeof active !== "boolean") throw new Refusal(400, "Укажи, включена ли категория");
      const name = call.input.name === undefined ? category.name : readName(call, category);
      // A copy of the name from before the change. Only the name is passed on for comparison, not
      // the active flag.
      const present = { name: category.name };
      demandUnmoved(call.input, present, { name }, present, trail.lastChange(call, category.id));
      const note = { action: "expense_category.update" } as const;
      trail.changed(call, category, note, () => {
        // Goes through renameCategory and not a plain assignment, because that remembers the
        // former name, by which older expenses still find their category.
        renameCategory(call.world, category, name);
        category.active = active;
      });
      return { ok: true, item: category };
    },
  }),
];
