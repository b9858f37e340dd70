// Stays Russian: the sign-in page loads no dictionary.
// A check leaves only under the account that entered it. Whoever can no longer sign in must hear from this page that
// their manager has to enter it, or it is never paid. Anybody may hold the phone, so the sums show only when asked for.
import { html } from "../../lib/dom/html";
import { cityFacts } from "../../lib/domain/city";
import { checksText } from "../../lib/domain/counts";
import { formatAmount } from "../../lib/domain/money";
import { OUTBOX_DATABASE, OUTBOX_STORE } from "../../lib/domain/outbox-place";
import { addsAccount } from "../../lib/net/account-change";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { KNOWN_CITIES } from "../../lib/settings";

type Row = Record<string, unknown>;

function readOutbox(take: (rows: Row[]) => void): void {
  const request = indexedDB.open(OUTBOX_DATABASE);
  // A device without an outbox has nothing to tell, and only the app may make one.
  request.onupgradeneeded = () => request.transaction?.abort();
  request.onsuccess = () => {
    const database = request.result;
    const reading = database.transaction(OUTBOX_STORE).objectStore(OUTBOX_STORE).getAll();
    reading.onsuccess = () => take(asRecords(reading.result));
    // Once it has been read.
    database.close();
  };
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

function show(rows: Row[]): void {
  const place = document.getElementById("unsentChecks");
  const sales = rows.filter(
    ({ meta, status }) => ["check", "addon-sale"].includes(asText(asRecord(meta).kind)) && status !== "quarantined",
  );
  if (!place || !sales.length) return;
  // The answer to one that has arrived may have been lost, and entered again it would be paid twice.
  place.innerHTML =
    html`<p>Не отправлено с этого устройства: ${checksText(sales.length)}. Войди под тем аккаунтом, под которым их вносил, и они уйдут.</p>
    <details>
      <summary>Вход закрыт?</summary>
      <p>Назови их менеджеру: он внесёт те, которых у него нет.</p>
      <ul>${sales.map((row) => html`<li>${saleText(row)}</li>`)}</ul>
    </details>`.markup;
  place.hidden = false;
}

if (!addsAccount()) readOutbox(show);
