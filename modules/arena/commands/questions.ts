// What is asked before an action on a duel. Each answers with the request's body, or with nothing when the person backs out.
import type { DuelAction } from "../../../contracts/arena";
import type { Host } from "../../../contracts/host";
import { dottedDate } from "../../../lib/domain/dates";
import { SHORTEST_REASON } from "../../../lib/domain/reasons";
import { confirmArenaTerms } from "../../../lib/screen/arena-review";
import { type Duel, isCityDuel } from "../model";
import { reviewOf } from "./review";

/**
 * Applies only to the employee branch of askTiebreak, where a longer reason is cut to this length
 * without an error; reasons gathered by askReason have no upper limit here.
 */
const LONGEST_REASON = 300;
/**
 * Serves twice: as the error for a short reason, and as the placeholder in the employee prompt, so
 * the rule is visible before it can be broken.
 */
const TIE_REASON_RULE = "Укажи причину решения — минимум 3 символа";

type Answer = Promise<DuelAction | undefined>;

/**
 * A dismissed prompt and a blank answer both come back as undefined, which callers treat as
 * backing out. Only a non-blank answer that is too short after trimming throws, with `rule` as the
 * message, so each caller words the error for its own action.
 */
async function askReason(host: Host, title: string, rule: string): Promise<string | undefined> {
  const reason = (await host.prompt({ title, label: "Причина" }))?.trim();
  if (reason && reason.length < SHORTEST_REASON) throw new Error(rule);
  return reason || undefined;
}

/**
 * Spreads the duel first so that the keys after it win: `date` must reach reviewOf in its dotted
 * form, and city sides must carry the city's name instead of the participant's own.
 */
async function askConsent(host: Host, duel: Duel, action: "approve" | "confirm"): Answer {
  const sides = isCityDuel(duel) ? duel.participants.map(({ cityName }) => ({ name: cityName })) : duel.participants;
  const review = reviewOf({
    ...duel,
    ofCities: isCityDuel(duel),
    step: "consent",
    date: dottedDate(duel.date),
    sides,
    kind: duel.kind,
  });
  return (await confirmArenaTerms(host, review)) ? { action } : undefined;
}

/** The money has moved, and may have been paid. */
export async function askToCancelFinal(host: Host): Answer {
  const label = "Почему? Ставки вернутся, а что по ним уже выплачено, зачтётся в следующей выплате.";
  const prompt = { title: "Отменить финал зарубы?", label, okText: "Отменить финал", cancelText: "Назад" };
  const reason = (await host.prompt(prompt))?.trim();
  // An empty string is falsy and skips this check, so a blank answer ends as backing out on the
  // next line, while a short one is an error.
  if (reason && reason.length < SHORTEST_REASON) throw new Error("Укажи причину отмены — минимум 3 символа");
  return reason ? { action: "cancel", reason } : undefined;
}

/**
 * A settled duel gets the other question, because its stakes have already moved. Otherwise the
 * length of the reason is checked here for city duels only; any non-blank text will do for the
 * rest.
 */
async function askCancel(host: Host, duel: Duel): Answer {
  if (duel.status === "settled") return askToCancelFinal(host);
  const reason = isCityDuel(duel)
    ? await askReason(host, "Причина отмены городской зарубы", "Укажи причину отмены — минимум 3 символа")
    : (await host.prompt({ title: "Причина отмены зарубы", label: "Причина" }))?.trim();
  return reason ? { action: "cancel", reason } : undefined;
}

async function askFinish(host: Host, duel: Duel): Answer {
  const [question, sides] = isCityDuel(duel)
    ? ["Завершить городскую зарубу и зафиксировать перевод ставки?", duel.participants.map(({ cityName }) => cityName)]
    : ["Завершить зарубу сейчас и зафиксировать результат?", duel.participants.map(({ name }) => name)];
  if (!(await host.confirm(`${question} ${sides.join(", ")}.`, { okLabel: "Завершить" }))) return undefined;
  // A reason is asked for only after the confirmation, and only for a city duel flagged
  // `finishRequiresReason`. Leaving that second prompt empty drops the whole finish, even though
  // it was confirmed.
  if (!isCityDuel(duel) || !duel.finishRequiresReason) return { action: "finish" };
  const reason = await askReason(
    host,
    "Причина досрочного завершения",
    "Укажи причину досрочного завершения — минимум 3 символа",
  );
  return reason ? { action: "finish", reason } : undefined;
}

/**
 * Looks the winner up among the duel's participants before asking anything, so an id or code that
 * is not taking part throws instead of opening a dialog. The result carries `winnerCity` or
 * `winnerEmployeeId`, never both.
 */
async function askTiebreak(host: Host, duel: Duel, winner: string): Answer {
  if (isCityDuel(duel)) {
    const side = duel.participants.find(({ city }) => city === winner);
    if (!side) throw new Error("Не удалось определить город-победитель");
    if (!(await host.confirm(`Зафиксировать победителя: ${side.cityName}?`, { okLabel: "Зафиксировать победителя" })))
      return undefined;
    const reason = await askReason(host, "Почему при ничьей побеждает этот город?", TIE_REASON_RULE);
    return reason ? { action: "tiebreak", winnerCity: winner, reason } : undefined;
  }
  const side = duel.participants.find(({ employeeId }) => employeeId === winner);
  if (!side) throw new Error("Выбери победителя");
  const answer = await host.prompt({
    title: `Победитель: ${side.name || "Выбранный участник"}`,
    label: "Почему выбран этот победитель? Причина сохранится в истории матча.",
    placeholder: TIE_REASON_RULE,
    okText: "Зафиксировать победителя",
    multiline: true,
  });
  // Only a dismissed prompt counts as backing out here. A blank answer goes on and fails the
  // length check below, unlike in askReason.
  if (answer === null) return undefined;
  // Whitespace is collapsed before the cut, so line breaks and runs of spaces from the multiline
  // field don't use up the limit: "a", two line breaks and "b" become "a b", three characters.
  const reason = answer.replace(/\s+/g, " ").trim().slice(0, LONGEST_REASON);
  if (reason.length < SHORTEST_REASON) throw new Error(TIE_REASON_RULE);
  return { action: "tiebreak", winnerEmployeeId: winner, reason };
}

/** `winner` is an employee's id or a city's code. */
export async function askAbout(host: Host, duel: Duel, action: string, winner: string): Answer {
  // An action that matches none of these gives undefined, which the caller can't tell from a
  // person backing out.
  if (action === "approve" || action === "confirm") return askConsent(host, duel, action);
  if (action === "cancel") return askCancel(host, duel);
  if (action === "finish") return askFinish(host, duel);
  return action === "tiebreak" ? askTiebreak(host, duel, winner) : undefined;
}
