// «Инвентаризация»: what is counted, moved and written off.
import type { World } from "../../../server/ground/world";
import { countFact, piecesFact } from "../facts-office";
import type { Person } from "../person";
import type { Action } from "./hands";

async function openPart(me: Person, part: "audit" | "catalog"): Promise<void> {
  await me.goTo("inventory");
  if ((await me.seen(`[data-inv-mode=${part}]`).getAttribute("aria-selected")) !== "true")
    await me.press(`[data-inv-mode=${part}]`);
}

async function countStock(me: Person): Promise<void> {
  await openPart(me, "audit");
  await me.seen("[data-inva-start], [data-inva-line]").waitFor();
  if (await me.seen("[data-inva-start]").isVisible()) await me.press("[data-inva-start]");
  const { row, id } = await me.any("[data-inva-line][data-standing=none]", "data-inva-line");
  await me.press(`${row} [data-inva-verdict=diff]`);
  const found = me.sum();
  await me.retype(`${row} [data-inva-qty]`, found);
  await me.type(`${row} [data-inva-comment]`, "Нашли на складе");
  me.means(() => countFact(id, found));
  await me.press(`${row} [data-inva-diff-save]`);
}

/** One row of things that are not told apart, and how many there are. */
async function someStock(me: Person) {
  await openPart(me, "catalog");
  const { row, id } = await me.any("[data-inb-id]:has([data-inv-action=qty-inc])", "data-inb-id");
  const name = await me.seen(`${row} .inv-name`).innerText();
  return { row, id, name, pieces: Number(await me.seen(`${row} .inv-stepper b`).innerText()), city: await me.city() };
}

async function addPiece(me: Person, world: World): Promise<void> {
  const { row, name, city } = await someStock(me);
  const facts = piecesFact(world, name, { [city]: 1 });
  me.means(() => facts);
  await me.press(`${row} [data-inv-action=qty-inc]`);
}

async function movePieces(me: Person, world: World): Promise<void> {
  const { row, name, pieces, city } = await someStock(me);
  if (!pieces) return;
  await me.press(`${row} [data-inv-detail]`);
  await me.press("dialog[open] [data-inv-action=move]");
  await me.select("#invMoveCity", "primorsk");
  const facts = piecesFact(world, name, { [city]: -1, Приморск: 1 });
  me.means(() => facts);
  await me.press("#invMoveConfirm");
}

async function writeOff(me: Person, world: World): Promise<void> {
  const { row, name, pieces, city } = await someStock(me);
  await me.press(`${row} [data-inv-detail]`);
  await me.press("dialog[open] [data-inv-action=delete]");
  const facts = piecesFact(world, name, { [city]: -pieces });
  me.means(() => facts);
  await me.answer();
}

export const STOCK: Record<string, Action> = {
  "counts stock": countStock,
  "adds a piece to the stock": addPiece,
  "moves stock to another city": movePieces,
  "writes stock off": writeOff,
};
