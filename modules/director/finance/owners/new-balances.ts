// New shares divide every month anew that is not closed. Whoever saves them sees first what that makes of each owner's balance.
import type { ConflictVersion } from "../../../../contracts/dialogs";
import type { DirectorPartner } from "../../../../contracts/director";
import type { Host } from "../../../../contracts/host";
import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { formatNumber, sumOf } from "../../../../lib/domain/money";
import { accepted, readJson } from "../../../../lib/net/api";
import { asNumber, asRecords, asText } from "../../../../lib/parse";
import { roubles } from "../../format";
import { sharePercent } from "../figures";

type Partners = readonly DirectorPartner[];

const sharesIn = (partners: Partners) => partners.map(({ key, pct }) => [key, pct]);

interface Outcome {
  versions: ConflictVersion[];
  /** That would be shared anew. */
  months: string[];
}

async function readBalances({ transport }: Host, from: Partners, to: Partners): Promise<Outcome> {
  const shares = to.map(({ key, pct }) => `${key}:${pct}`).join();
  const reply = accepted(await readJson(transport, "/api/dir-config/balances", { shares }), "");
  const labels = new Map([...from, ...to].map(({ key, label }) => [key, label || key]));
  const version = (label: string, partners: Partners, balances: unknown) => ({
    label,
    value: partners.map(({ pct }) => `${sharePercent(pct)}%`).join(" / "),
    details: asRecords(balances).map(
      ({ key, label, balance }) => `${labels.get(asText(key)) ?? asText(label)}: ${roubles(asNumber(balance))}`,
    ),
  });
  const versions = [version("Остаток сейчас", from, reply.before), version("Остаток станет", to, reply.after)];
  return { versions, months: Array.isArray(reply.months) ? reply.months.map(asText) : [] };
}

/** Nobody has to share out everything, but by mistake nobody may. */
function unevenText(partners: Partners): string[] {
  const beside = Math.round(1e4 - sumOf(partners, ({ pct }) => pct * 1e4)) / 100;
  if (beside > 0) return [`${formatNumber(beside)}% не достанется никому.`];
  return beside < 0 ? [`Это на ${formatNumber(-beside)}% больше, чем есть.`] : [];
}

/** A new name alone moves no money, and needs no question. */
export async function agreesToShares(host: Host, from: Partners, to: Partners): Promise<boolean> {
  if (isCanonicallyEqual(sharesIn(from), sharesIn(to))) return true;
  // Where the server could not tell, the question says less.
  const { versions, months } = await readBalances(host, from, to).catch((): Outcome => ({ versions: [], months: [] }));
  const which = months.length
    ? `Заново будут поделены: ${months.map(monthLabelRu).join(", ")}.`
    : "Все незакрытые месяцы будут поделены заново.";
  const question = ["Сохранить новые доли?", ...unevenText(to), which].join(" ");
  return host.confirm(question, { okLabel: "Сохранить", versions });
}
