// How the owners share what the cities send.
import type { DirectorPartner, OwnersSplit } from "../../contracts/director";
import { mainOwnerOf } from "../../lib/domain/director";
import { sumOf } from "../../lib/domain/money";

const MILLION = 1_000_000;

export function splitOf(partners: readonly DirectorPartner[]): OwnersSplit {
  const sumPct = Math.round(sumOf(partners, ({ pct }) => pct) * MILLION) / MILLION;
  return { partners: [...partners], sumPct, sumOk: Math.abs(sumPct - 1) < 0.0001 };
}

/** One day's share of each partner, by key. A loss is shared too. At 100% the main owner takes the rounding rest. */
export function sharesOf(amount: number, { partners, sumOk }: OwnersSplit): Map<string, number> {
  // In millionths: 0.35 × 90 is 31.499… as a float, and would be rounded down. Adding 0 turns −0 into 0.
  const shareOf = ({ pct }: DirectorPartner) => Math.round((amount * Math.round(pct * MILLION)) / MILLION) + 0;
  const rest = sumOk ? amount - sumOf(partners, shareOf) : 0;
  const main = mainOwnerOf(partners);
  return new Map(partners.map((partner) => [partner.key, shareOf(partner) + (partner === main ? rest : 0)]));
}
