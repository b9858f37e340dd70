/*
 * Answers the director board's GET requests. `monthRead` wraps the reads about one month: it
 * checks the right, parses the month, calls the given reply and adds the read boundary. The
 * replies compute from the world's records on each request and leave those records unchanged. The
 * configuration read has no month and so is registered directly.
 */
import type {
  DirectorAdRoiReport,
  DirectorConfig,
  DirectorExpenses,
  DirectorMoneyGrid,
  DirectorSummary,
  InventoryAuditsOverview,
  SettlementHistory,
} from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import type { RequestCall } from "../ground/call";
import { readMonth } from "../ground/fields";
import { readBoundary } from "../ground/read-boundary";
import { citiesInUse, noCity } from "../ground/rights";
import { type Accepted, type Route, read } from "../ground/route";
import { timestamp } from "../ground/world";
import { overviewRow } from "../inventory/revisions";
import { adPayback } from "./ad-payback";
import { moneySheet } from "./money-sheet";
import { directorMonth } from "./month";
import { directorExpenseItem, directorExpensesOf, ownersOf, payInsOf, paymentRecord } from "./records";
import { readsDirectorBoard } from "./rights";
import { splitOf } from "./split";

/** A read of the board about one month. `reply` is synchronous, so that its boundary is true of all its figures. */
export function monthRead<Reply extends Accepted>(
  address: `GET /${string}`,
  reply: (call: RequestCall, month: string) => Omit<Reply, "readBoundary"> & Accepted,
): Route {
  return read(address, {
    who: readsDirectorBoard,
    find: noCity,
    // The boundary is spread in last and taken after the figures, with no await between them.
    reply: (call) => ({ ...reply(call, readMonth(call.input.month)), readBoundary: readBoundary(call) }),
  });
}

/**
 * Gives the standing split of the current owners, not the one agreed for a closed month.
 */
export function configReply(call: RequestCall): DirectorConfig {
  return { ok: true, ...splitOf(ownersOf(call.world).partners), readBoundary: readBoundary(call) };
}

export const readRoutes = [
  monthRead<DirectorSummary>("GET /api/dir-summary", directorMonth),
  monthRead<DirectorAdRoiReport>("GET /api/dir/ad-roi", ({ world }, month) => adPayback(world, month)),
  monthRead<DirectorMoneyGrid>("GET /api/dir-money", ({ world }, month) => ({
    ok: true,
    month,
    grid: moneySheet(world, month),
    syncedAt: timestamp(world.now()),
  })),
  monthRead<DirectorExpenses>("GET /api/dir-expenses", ({ world }, month) => {
    const expenses = directorExpensesOf(world).filter(({ date }) => date.startsWith(month));
    // Sorting ascending and then reversing also puts later entries first within one date; a
    // descending comparison would leave those in book order. `filter` made a copy, so the stored
    // books keep their order.
    const newestFirst = expenses.sort((a, b) => a.date.localeCompare(b.date)).reverse();
    // A voided expense stays in the list but adds nothing: -5000 beside a voided 12000 totals
    // -5000.
    const total = sumOf(expenses, ({ amount, voided }) => (voided ? 0 : amount));
    return { ok: true, month, total, items: newestFirst.map(directorExpenseItem) };
  }),
  monthRead<SettlementHistory>("GET /api/dir-settlement/history", ({ world }, month) => {
    // Selects by the month a payment is for, not by when it was made. The reversal below touches
    // only this filtered copy.
    const payIns = payInsOf(world).filter((payIn) => payIn.month === month);
    return { ok: true, month, items: payIns.reverse().map(paymentRecord) };
  }),
  monthRead<InventoryAuditsOverview>("GET /api/inventory/audits-overview", ({ world }, month) => ({
    ok: true,
    month,
    cities: citiesInUse(world).map((city) => overviewRow(city, month)),
  })),
  read("GET /api/dir-config", { who: readsDirectorBoard, find: noCity, reply: configReply }),
];
