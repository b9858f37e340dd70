/*
 * Supplies the opening state of the debt ledgers: dated entries for each, and the sum each one
 * starts from. Entry dates are counted from the first month of the world's books, so they move
 * with it.
 */
import type { DebtLedgerKey } from "../../contracts/director";
import { addMonthsIso } from "../../lib/domain/calendar";
import { firstMonthOfBooks } from "../director/seed";
import type { World } from "../ground/world";
import type { DebtEntry } from "./debt-records";

export function seedDebtEntries(world: World): DebtEntry[] {
  // A world with fewer cities can still be seeded: where the city is missing, the comment is left
  // empty.
  const cityTitle = (place: number) => world.cities[place]?.title ?? "";
  // Ledger, month of the books, day, amount, comment. A payoff that names a city came out of that city's profit.
  const lines: [DebtLedgerKey, number, string, number, string][] = [
    ["kantora", 3, "05", 180_000, "Камеры оплатил Глеб Зорвика (Зорвикос)"],
    ["kardo", 3, "19", 95_000, "Принтеры и бумага: оплатил Зорвикос"],
    ["kantora", 4, "08", -120_000, cityTitle(0)],
    ["kardo", 4, "21", -60_000, cityTitle(1)],
    ["kantora", 5, "04", 45_000, "Залог за новую точку внёс Зорвикос"],
    ["kantora", 5, "18", -150_000, cityTitle(1)],
    ["kardo", 5, "25", -40_000, ""],
  ];
  return lines.map(([ledger, month, day, amount, comment], place) => {
    // The month is an offset, not a calendar number: with books that open in 2026-01, offset 3 and
    // day 05 give 2026-04-05.
    const date = `${addMonthsIso(firstMonthOfBooks(world), month)}-${day}`;
    return {
      id: String(place + 1),
      ledger,
      date,
      amount,
      comment,
      author: "Виктор Лерант",
      createdAt: `${date} 09:00:00`,
    };
  });
}

export function seedDebtStarts(): Record<DebtLedgerKey, number> {
  return { kantora: 1_200_000, kardo: 450_000 };
}
