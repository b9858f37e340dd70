// What a city's day leaves, and who gets it. The server pays by these rules; the workday shows the same in advance.
import type { MoneyFigures } from "../../contracts/summary";
import { shareOfNet } from "./salary";

type NetParts = Pick<MoneyFigures, "sum" | "photoSalary" | "traineeSalary" | "referralBonus" | "bonus" | "expense">;
type DayParts = NetParts & Pick<MoneyFigures, "adExpense" | "penalty">;
type Fractions = Record<"admin" | "regional" | "regionalDirector", number>;
export type LeaderShares = Pick<MoneyFigures, "adminShare" | "regionalShare" | "regionalDirectorShare">;

/** «Чистая» of a day or of a single shift: the turnover less all pay and the expenses, but not the advertising. */
export function netOf({ sum, photoSalary, traineeSalary, referralBonus, bonus, expense }: NetParts): number {
  return sum - photoSalary - traineeSalary - referralBonus - bonus - expense;
}

/** The net, what each leader gets of it, and «Отправка», which goes to the company. */
export function divideDay(day: DayParts, shares: Fractions) {
  const net = netOf(day);
  const adminShare = shareOfNet(net, shares.admin);
  const regionalShare = shareOfNet(net, shares.regional);
  const regionalDirectorShare = shareOfNet(net, shares.regionalDirector);
  const transfer = net - adminShare - regionalShare - regionalDirectorShare - day.adExpense + day.penalty;
  return { net, adminShare, regionalShare, regionalDirectorShare, transfer };
}

const SHARE_OF = { admin: "adminShare", regional: "regionalShare", director: "regionalDirectorShare" } as const;

/** What a day brings one of the city's leaders. Duels of cities come on top of it. */
export function leaderPay(day: LeaderShares, role: keyof typeof SHARE_OF): number {
  return day[SHARE_OF[role]];
}
