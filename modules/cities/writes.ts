// Every change of a city. What needs no other person's word waits on the device until the server has confirmed it;
// access, teams and rents go straight to the server.
import type { AdminCity, CityWriteReply } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import { warnOnFailure } from "../../lib/async";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { globals } from "../../lib/globals";
import { asFigure, asNumber, asRecord, asText } from "../../lib/parse";
import { answerTo, isAwaited } from "../../lib/screen/answer";
import { createCommand, type Write } from "../../lib/screen/command";
import { tellEnding } from "../../lib/screen/ending";
import { followWrites } from "../../lib/screen/follow";
import { saveRow, typeAgain, wantsMine } from "../../lib/screen/mine-or-theirs";
import { isFailed, type Outcome } from "../../lib/screen/outcome";

export const CITY_WAITS = "Сохранено на устройстве · ждёт подтверждения сервера";
const GRANTS_ACCESS = ["regional_tg", "regional_director_tg", "zorvika_tg", "owner_tg"];

/** By their names in a write, how a city's baseline and the page call them. */
const SHARES: Readonly<Record<string, { name: string; label: string }>> = {
  admin_pct: { name: "admin", label: "Админ" },
  regional_pct: { name: "regional", label: "Регионал" },
  regional_director_pct: { name: "regionalDirector", label: "Рег дир" },
};

function shareIn(baseline: unknown, key: string): number | undefined {
  const { shares } = asRecord(asRecord(baseline).city);
  return asFigure(asRecord(shares)[SHARES[key]?.name ?? ""]) ?? undefined;
}

/** Who gets a share. */
const holderText = (names: object) =>
  Object.values(names)
    .map((name) => name && `@${name}`)
    .join();

const percentOf = (share: unknown) => `${Math.round(asNumber(share) * 1000) / 10}%`;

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
  if (GRANTS_ACCESS.some((key) => key in body) || "office_rent" in body) return undefined;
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
        title: city.title,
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

  followWrites(
    host,
    { operation: "city" },
    (writes) => {
      for (const write of writes) {
        // The wizard answers for new cities, and whoever still waits for an answer says it.
        if (write.state !== "refused" || write.path === "/api/cities" || isAwaited(write.key)) continue;
        // Left in the queue, it would hold back every later change of its city.
        const discarding = globalThis.TarkelPWA?.discardRejected(write.entry);
        warnOnFailure("[cities] a refused change stays in the outbox", async () => {
          await discarding;
          const { body, conflict } = write.entry;
          const city = {
            id: asText(body.entityKey),
            code: asText(body.expectedCity),
            _offlineCurrent: body.expectedCurrent,
          };
          const outcome = await meetColleague(city, body, { now: conflict?.current, message: write.message });
          if (outcome) finish(city.id, outcome);
        });
      }
      if (writes.some(({ isNews, state, key }) => isNews && state !== "waiting" && !isAwaited(key))) void settle();
    },
    host.signal,
  );

  /** While there is a network, the server's own answer. */
  async function send(city: ChangedCity, change: CityChange): Promise<Outcome> {
    const fields = change.field ? 1 : 0;
    savingFields += fields;
    try {
      return await answerTo(host, await command.send(cityWrite(city, change)));
    } finally {
      savingFields -= fields;
    }
  }

  /** Their share gives way only when the person says so; a change of anything else does not stand in the way. */
  async function mayGoOver({ id, _offlineCurrent }: ChangedCity, key: string, mine: unknown, now: unknown) {
    const [seen, theirs] = [_offlineCurrent, now].map((baseline) => shareIn(baseline, key));
    const said = (share: unknown) => `${titleOf(id)} · ${SHARES[key]?.label} ${percentOf(share)}`;
    // Both have set the same.
    if (theirs === mine) return false;
    return theirs === seen || wantsMine(host, said(mine), said(theirs));
  }

  /** Answers what became of the share that was sent again over the city as it is `now`; "ignored" while that is open. */
  async function meetColleague(
    city: ChangedCity,
    body: Record<string, unknown>,
    { now, message }: { now: unknown; message: string },
  ): Promise<Outcome | undefined> {
    const key = Object.keys(SHARES).find((name) => body[name] !== undefined);
    // The same city is refused for another reason.
    const isOvertaken = now && !isCanonicallyEqual(city._offlineCurrent, now);
    let isOpen = false;
    if (!key || !isOvertaken) host.toast(message, "error");
    else {
      const isMine = await mayGoOver(city, key, body[key], now);
      const next = { ...city, title: titleOf(city.id), _offlineCurrent: now };
      if (isMine) return send(next, { method: "PATCH", body: { [key]: body[key] } });
      isOpen = isMine === undefined;
    }
    refused(city.id);
    return isOpen ? { kind: "ignored" } : undefined;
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
    let outcome = before
      ? await saveRow(host, { mine, seen: asRecord(before) }, holderText, (body) => send(city, { ...wanted, body }))
      : await send(city, wanted);
    if (!outcome) {
      refused(city.id);
      return void ended();
    }
    if (outcome.kind === "conflict" && !before) {
      const { message, reply } = outcome;
      outcome = await meetColleague(city, mine, { now: reply.current, message });
      if (!outcome) return void ended();
    }
    if (outcome.kind === "ignored") {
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
