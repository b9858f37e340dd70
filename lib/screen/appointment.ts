// To be named for a city's post brings more than the days from now on. The question before it says what.
import type { CityPost } from "../../contracts/director";
import type { Host } from "../../contracts/host";
import { whileDisabled } from "../dom/dom";
import { dottedDate, formatDayShort } from "../domain/dates";
import { globals } from "../globals";
import { readJson, SIDE_LIMIT_MS } from "../net/api";
import { asNumber, asRecord, asText } from "../parse";

interface Appointment {
  city: string;
  post: CityPost;
  person: string;
  currency: string | undefined;
  /** What was pressed: on a slow line the question takes a while, and is asked once. */
  control: Element;
}

/** Sentences, or nothing where there is nothing to say, or no answer: then the writing fails, too. */
export async function alsoDue(host: Host, { city, post, person, currency, control }: Appointment): Promise<string> {
  const signal = AbortSignal.timeout(SIDE_LIMIT_MS);
  const read = () => readJson(host.transport, "/api/director/appointment", { city, post }, signal);
  const answer = await whileDisabled([control], read).catch(() => undefined);
  const [waiting, today] = [asRecord(answer?.reply.waiting), asText(answer?.reply.today)];
  const [from, sum] = [asText(waiting.from), globals.formatMoney(asNumber(waiting.amountMinor) / 100, currency)];
  return [
    from && `${person} получит и доли за дни, на которые никто не был назначен: с ${dottedDate(from)} это ${sum}.`,
    today && `Доля за ${formatDayShort(today)} перейдёт целиком.`,
  ]
    .filter(Boolean)
    .join(" ");
}
