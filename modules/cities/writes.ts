// Every change of a city. What needs no other person's word waits on the device until the server has confirmed it;
// access, teams and rents go straight to the server.
import type { AdminCity, CityWriteReply } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import type { OutboxEntry } from "../../contracts/outbox";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { globals } from "../../lib/globals";
import { asNumber, asRecord, asText } from "../../lib/parse";
import { answerTo, endingOf, isAwaited } from "../../lib/screen/answer";
import { createCommand, type Write } from "../../lib/screen/command";
import { tellEnding } from "../../lib/screen/ending";
import { type FollowedWrite, followWrites } from "../../lib/screen/follow";
import { saveRow, typeAgain } from "../../lib/screen/mine-or-theirs";
import { isFailed, type Outcome } from "../../lib/screen/outcome";
import { replaceRefused, tellRefused } from "../../lib/screen/refused-writes";

export const CITY_WAITS = "Сохранено на устройстве · ждёт подтверждения сервера";
const GRANTS_ACCESS = ["regional_tg", "regional_director_tg", "zorvika_tg", "owner_tg"];

/** What a queued change may set, and how the page calls it. */
const SETTINGS: Readonly<Record<string, string>> = {
  title: "Название",
  timezone: "Часовой пояс",
  country_code: "Страна",
  admin_pct: "Админ",
  regional_pct: "Регионал",
  regional_director_pct: "Рег дир",
};

type Settings = Record<string, unknown>;

const settingsIn = (body: object): Settings =>
  Object.fromEntries(Object.entries(body).filter(([name]) => name in SETTINGS));

/** The same ones, as a city's baseline has them. */
function seenOf(mine: Settings, baseline: unknown): Settings {
  const { shares, ...city } = asRecord(asRecord(baseline).city);
  const { admin, regional, regionalDirector } = asRecord(shares);
  const seen: Settings = { ...city, admin_pct: admin, regional_pct: regional, regional_director_pct: regionalDirector };
  return Object.fromEntries(Object.keys(mine).map((name) => [name, seen[name]]));
}

/** Who gets a share. */
const holderText = (names: object) =>
  Object.values(names)
    .map((name) => name && `@${name}`)
    .join();

const percentOf = (share: unknown) => `${Math.round(asNumber(share) * 1000) / 10}%`;

const settingsText = (values: Settings) =>
  Object.entries(values)
    .map(([name, value]) => `${SETTINGS[name]} ${name.endsWith("_pct") ? percentOf(value) : value}`)
    .join(" · ");

type ChangedCity = Pick<AdminCity, "id" | "code" | "title" | "_offlineCurrent">;

interface CityChange {
  method?: "PATCH" | "POST" | "DELETE";
  /** After the city's address: "/archive". */
  action?: string;
  body?: object;
  control?: Element | null;
  /** From which it saves itself. */
  field?: HTMLInputElement;
}

function operationOf({ method = "POST", action = "", body = {} }: CityChange): string | undefined {
  if ([...GRANTS_ACCESS, "office_rent", "before"].some((key) => key in body)) return undefined;
  if (method === "PATCH") return "city.update";
  if (method === "DELETE" || action === "/archive") return "city.archive";
  return action === "/provision" ? "city.provision" : undefined;
}

export function cityWrite(city: ChangedCity, change: CityChange): Write {
  const { method = "POST", action = "", body = {}, control } = change;
  const operation = operationOf(change);
  const offline: OfflineCommandOptions | undefined = operation
    ? {
        domain: "cities",
        operation,
        city: city.code,
        current: city._offlineCurrent,
        entityKey: city.id,
        title: [city.title, settingsText(settingsIn(body))].filter(Boolean).join(" · "),
      }
    : undefined;
  const path = `/api/cities/${encodeURIComponent(city.id)}${action}`;
  // The rent is typed in passing, and often last before the page is closed.
  return { path, method, body, control, about: city.id, keepalive: "office_rent" in body, ...(offline && { offline }) };
}

interface Effects {
  /** A write is over, whichever way: the list is to be read again. */
  ended(): unknown;
  /** It changed nothing, so its fields go back to what the server has. */
  refused(cityId: string): void;
  titleOf(cityId: string): string;
}

export function createCityWrites(host: Host, { ended, refused, titleOf }: Effects) {
  const command = createCommand(host, { failure: "Ошибка", keyField: false });
  let savingFields = 0;

  /** A new title or zone reaches the switcher at once. A list read beside it would be dropped with the old switcher. */
  async function settle(): Promise<void> {
    await globals.refreshCities();
    await ended();
  }

  /** Whoever set one thing several times is asked once, and about the last of them. */
  async function settleRefused({ id, path, body, conflict, lastError }: OutboxEntry): Promise<void> {
    const outbox = globalThis.TarkelPWA;
    const queued = ((await outbox?.queuedEntries()) ?? []).filter((entry) => entry.path === path);
    const refusal = queued.find((entry) => entry.id === id);
    // It has left with an earlier one.
    if (!outbox || !refusal) return;
    const cityId = asText(body.entityKey);
    const names = Object.keys(settingsIn(body));
    const now = conflict?.current;
    // The same city is refused for another reason.
    if (!names.length || !now || isCanonicallyEqual(body.expectedCurrent, now)) {
      tellRefused(host, conflict?.message || lastError);
      await outbox.discardRejected(refusal);
      return refused(cityId);
    }
    const same = queued.filter((entry) => Object.keys(settingsIn(entry.body)).every((name) => names.includes(name)));
    // An earlier one of the same was left without an answer.
    if (same[0] !== refusal) return;
    const mine: Settings = Object.assign({}, ...same.map((entry) => settingsIn(entry.body)));
    const said = (values: Settings) => `${titleOf(cityId)} · ${settingsText(values)}`;
    const city = { id: cityId, code: asText(body.expectedCity), title: titleOf(cityId), _offlineCurrent: now };
    const outcome = await saveRow(host, { mine, seen: seenOf(mine, body.expectedCurrent) }, said, (next) =>
      send(city, { method: "PATCH", body: next }),
    );
    if (outcome?.kind === "accepted") host.toast(settingsText(mine), "success");
    else refused(cityId);
    if (outcome && isFailed(outcome)) tellRefused(host, outcome.message);
    // Without an answer it stays in sight, and the next change of the same takes its place.
    if (outcome?.kind === "ignored" || outcome?.kind === "unanswered") return;
    await outbox.discardWithFollowers(refusal, (entry) => same.some((each) => each.id === entry.id));
  }

  const met = new Set<string>();
  let settling: Promise<unknown> = Promise.resolve();

  followWrites(
    host,
    { operation: "city" },
    (writes) => {
      for (const write of writes) {
        // The wizard answers for new cities, and whoever still waits for an answer says it.
        if (write.state !== "refused" || write.path === "/api/cities" || isAwaited(write.key) || met.has(write.key))
          continue;
        met.add(write.key);
        // In turn, since a second question would close the first. Meanwhile each stays in the queue, also through a reload.
        settling = settling
          .then(() => settleRefused(write.entry))
          .catch((error) => console.warn("[cities] a refused change stays in the outbox", error));
      }
      const hasEnded = ({ isNews, state, key }: FollowedWrite) =>
        isNews && (state === "confirmed" || state === "removed") && !isAwaited(key);
      if (writes.some(hasEnded)) void settle();
    },
    host.signal,
  );

  /** While there is a network, the server's own answer. A refused share is settled as one that has waited. */
  async function send(city: ChangedCity, change: CityChange): Promise<Outcome> {
    const { field, body = {} } = change;
    const write = cityWrite(city, change);
    const said = Object.keys(settingsIn(body));
    if (write.offline)
      await replaceRefused((entry) => entry.path === write.path && said.some((name) => name in entry.body));
    savingFields += field ? 1 : 0;
    try {
      const outcome = await command.send(write);
      if (!field || outcome.kind !== "queued" || !navigator.onLine) return await answerTo(host, outcome);
      const ending = await endingOf(host, outcome.key);
      if (ending?.state === "confirmed") return { kind: "accepted", key: outcome.key, reply: ending.reply };
      return ending ? { kind: "ignored" } : outcome;
    } finally {
      savingFields -= field ? 1 : 0;
    }
  }

  /** Says what a write came to that this page has waited for, and shows the city as it is now. */
  function finish(cityId: string, outcome: Outcome): void {
    if (outcome.kind === "queued") void tellEnding(host, outcome.key, { waits: CITY_WAITS });
    if (outcome.kind === "accepted") void settle();
    if (!isFailed(outcome)) return;
    host.toast(outcome.message, "error");
    refused(cityId);
    // Somebody else may have changed the city: the field shows their value next.
    void ended();
  }

  /** The server's answer, or nothing when the write failed or waits: the person has been told then. */
  async function change(city: AdminCity, wanted: CityChange): Promise<CityWriteReply | undefined> {
    const { before, ...mine } = asRecord(wanted.body);
    const typed = wanted.field?.value ?? "";
    const outcome = before
      ? await saveRow(host, { mine, seen: asRecord(before) }, holderText, (body) => send(city, { ...wanted, body }))
      : await send(city, wanted);
    if (!outcome) {
      refused(city.id);
      return void ended();
    }
    if (before && outcome.kind === "ignored") {
      refused(city.id);
      await ended();
      await typeAgain(wanted.field, typed);
    }
    finish(city.id, outcome);
    return outcome.kind === "accepted" ? (outcome.reply as unknown as CityWriteReply) : undefined;
  }

  return { send, change, isSavingField: () => savingFields > 0 };
}

export type CityWrites = ReturnType<typeof createCityWrites>;
