// What the game says about an amount: its easter egg and a word of praise.
import type { GameEgg, GameResult } from "../../contracts/game";
import type { Egg } from "../../contracts/gamif-config";
import type { Rules } from "./career";

function fits({ trigger, value = 1, min_len = 4 }: Egg, amount: number, moneyScale: number): boolean {
  if (trigger === "round") return amount % (value * moneyScale) === 0;
  if (trigger === "exact") return amount === value * moneyScale;
  const digits = String(amount);
  if (digits.length < min_len) return false;
  if (trigger === "repdigit") return new Set(digits).size === 1;
  if (trigger === "palindrome") return digits === [...digits].reverse().join("");
  return "123456789".includes(digits) || "9876543210".includes(digits);
}

/** Of several that fit, the one that stands first in the rules. */
export function eggOf({ eggs, moneyScale }: Rules, amount: number): GameEgg | undefined {
  const egg = amount > 0 ? eggs.find((each) => fits(each, amount, moneyScale)) : undefined;
  return egg && { emoji: egg.emoji, text: egg.text, tone: egg.tone };
}

function sizeOf(roubles: number): string {
  if (roubles < 100) return "check_low";
  if (roubles < 500) return "check_mid";
  return roubles < 1000 ? "check_high" : "check_epic";
}

interface Occasion {
  amount: number;
  /** The whole shift's: a record is theirs. */
  takings: number;
  /** Which check of the day it is: the texts of one event take turns. */
  turn: number;
  money(amount: number): string;
}

/** The rarest thing that happened and has a text. */
export function emotionOf(
  { emotions, moneyScale }: Rules,
  game: GameResult,
  { amount, takings, turn, money }: Occasion,
): string {
  const events = [
    game.recordBeat && "record",
    game.rankUp && "rank",
    game.milestone && "milestone",
    turn === 1 && game.streakDays > 1 && "streak",
    sizeOf(amount / moneyScale),
    "check",
  ];
  const event = events.find((each) => each && emotions[each]?.length) || "check";
  const texts = emotions[event] ?? [];
  const values: Record<string, string> = {
    "{amount}": money(event === "record" ? takings : amount),
    "{rank}": game.rank?.label ?? "",
    "{milestone}": money(game.milestone ?? 0),
    "{streak}": String(game.streakDays),
  };
  return (texts[turn % texts.length] ?? "").replace(/\{\w+\}/g, (mark) => values[mark] ?? mark);
}
