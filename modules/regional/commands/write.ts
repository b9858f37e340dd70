/**
 * Every write of the region goes through one function, which judges whether its result can be shown for what it is.
 *
 *   const outcome = await write({ path: "/api/shipment-marks", body: { city, date, sent }, about: date });
 *   report(host, outcome, "Отметка сохранена");
 */
import type { Reply } from "../../../contracts/reply";
import { createCommand, type Write } from "../../../lib/screen/command";
import { type Failed, isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Region } from "../context";

export const UNCONFIRMED = "Для сохранения нужны свежие подтверждённые данные региона";

export type RegionWrite = (write: Write) => Promise<Outcome>;

function failed(kind: Failed["kind"], message: string, reply: Reply = {}): Failed {
  return { kind, message, reply, key: "", status: 0, code: "" };
}

/** The figures are read again before it answers, so a conflict's newer values are on screen by then. */
export function createWrite(region: Region): RegionWrite {
  // A mark or an amount that is sent twice is the same one; a new shift brings its own key.
  const command = createCommand(region.host, { failure: "Не удалось сохранить", keyField: false });

  return async (write) => {
    if (!region.isConfirmed()) return failed("refused", UNCONFIRMED);
    const isSameContext = region.capture();
    const outcome = await command.send(write);
    if (outcome.kind === "ignored") return outcome;
    const isShown = isSameContext() && region.isConfirmed();
    await region.readAgain();
    if (isShown) return outcome;
    const reply = isFailed(outcome) || outcome.kind === "accepted" ? outcome.reply : {};
    return failed("unanswered", "Контекст изменился — результат требует сверки", reply);
  };
}
