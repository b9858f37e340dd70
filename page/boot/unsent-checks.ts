// Stays Russian: the sign-in page loads no dictionary.
// What waits on the device leaves only under the account that entered it, so this page says that it waits. Whoever can no
// longer sign in must hear that their manager has to enter their checks, or they are never paid. Anybody may hold the
// phone, so the sums show only when asked for.
import { openOutbox } from "../../lib/device-copies";
import { resultOf } from "../../lib/device-database";
import { html } from "../../lib/dom/html";
import { cityFacts } from "../../lib/domain/city";
import { checksText } from "../../lib/domain/counts";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { OUTBOX_STORE } from "../../lib/domain/outbox-place";
import { CHECK_INTENTS, SALE_INTENTS } from "../../lib/domain/unsent-sales";
import { unsentDays } from "../../lib/domain/workday-drafts";
import { durableKeys, readDurable } from "../../lib/durable-storage";
import { addsAccount } from "../../lib/net/account-change";
import { asNumber, asRecord, asRecords, asText, parseJson } from "../../lib/parse";
import { KNOWN_CITIES } from "../../lib/settings";

type Row = Record<string, unknown>;

async function readOutbox(): Promise<Row[]> {
  const database = await openOutbox();
  const rows = database && (await resultOf(database.transaction(OUTBOX_STORE).objectStore(OUTBOX_STORE).getAll()));
  database?.close();
  return asRecords(rows);
}

/** What was on its way as the sign-in ended, which the outbox has not got yet. */
function interrupted(queued: Row[], prefix: string, kind: string): Row[] {
  return durableKeys(prefix).flatMap((place) => {
    const body = asRecord(parseJson(readDurable(place)));
    const key = body.client_key ?? body.key;
    if (!key || queued.some((row) => asRecord(row.body).client_key === key)) return [];
    const total_minor = sumOf(asRecords(body.items), ({ line_total_minor }) => asNumber(line_total_minor));
    return [{ body, meta: { kind, total_minor } }];
  });
}

function saleText({ body, meta, createdAt }: Row): string {
  const { amount, expected_city, source_event_at } = asRecord(body);
  const { currency, locale } = cityFacts([], asText(expected_city));
  // Of other cities only the phone knows the time, and before 08:00 a check is the day before's.
  const timezone = KNOWN_CITIES.find(({ code }) => code === expected_city)?.timezone;
  const sum = asNumber(amount, asNumber(asRecord(meta).total_minor) / 100);
  const when = { day: "numeric", month: "long", hour: "2-digit", minute: "2-digit", timeZone: timezone } as const;
  const made = new Date(asText(source_event_at) || asNumber(createdAt));
  return `${formatAmount(sum, currency, locale)} — ${made.toLocaleString("ru-RU", when)}`;
}

function dayText(date: string): string {
  return `правки за ${new Date(date).toLocaleDateString("ru-RU", { day: "numeric", month: "long", timeZone: "UTC" })}`;
}

function show(rows: Row[]): void {
  const place = document.getElementById("unsentChecks");
  const waiting = rows.filter(({ status }) => status !== "quarantined");
  const sales = waiting.filter(({ meta }) => ["check", "addon-sale"].includes(asText(asRecord(meta).kind)));
  const others = waiting.length - sales.length;
  const parts = [
    ...(sales.length ? [checksText(sales.length)] : []),
    ...unsentDays(localStorage).map(dayText),
    ...(others ? [`записей: ${others}`] : []),
  ];
  if (!place || !parts.length) return;
  const toEnter = html`<details>
      <summary>Вход закрыт?</summary>
      <p>Назови их менеджеру: он внесёт те, которых у него нет.</p>
      <ul>${sales.map((row) => html`<li>${saleText(row)}</li>`)}</ul>
    </details>`;
  // The answer to one that has arrived may have been lost, and entered again it would be paid twice.
  place.innerHTML =
    html`<p>Не отправлено с этого устройства: ${parts.join(", ")}. Войди под тем аккаунтом, под которым их вносил, и они уйдут.</p>
    ${sales.length > 0 && toEnter}`.markup;
  place.hidden = false;
}

/** After the drafts that hold nothing unsent are gone. */
export async function tellUnsent(): Promise<void> {
  if (addsAccount()) return;
  const queued = await readOutbox();
  show([...queued, ...interrupted(queued, CHECK_INTENTS, "check"), ...interrupted(queued, SALE_INTENTS, "addon-sale")]);
}
