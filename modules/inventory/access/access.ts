// A city's inventory is open or closed for changes. Who may switch that is the server's to say.
import type { Host } from "../../../contracts/host";
import type { InventoryAccessReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";

const PATH = "/api/inventory-access";
const FAILURE = "Ошибка доступа";

export type CityAccess = InventoryAccessReply["cities"][number];

type Access = Omit<InventoryAccessReply, "ok" | "city">;

interface AccessOptions {
  paint(): void;
  /** A city was opened or closed. */
  switched?(): unknown;
}

export type InventoryAccess = ReturnType<typeof createAccess>;

/**
 * Joins one read and one command for all who show or switch the access. The read holds the last
 * known state, `cities` and `isClosed` derive from it at each call, and `toggle` amends it after
 * an accepted change. Callers redraw through `paint`.
 */
export function createAccess(host: Host, { paint, switched }: AccessOptions) {
  const command = createCommand(host, { failure: "Не удалось переключить доступ" });

  /** A city is open unless it is said to be closed. */
  function parse(reply: Reply): Access {
    // Only a literal `false` closes a city. The same reading serves a row of the list and the
    // reply itself, whose own fields speak for the city asked for.
    const ownOf = (row: Record<string, unknown>) => ({
      open: row.open !== false,
      updated_by: asText(row.updated_by),
      updated_at: asText(row.updated_at),
    });
    const listed = asRecords(reply.cities).map((row) => {
      const code = asText(row.code);
      return { code, title: asText(row.title) || code, ...ownOf(row) };
    });
    // Permission needs a literal `true`, and rows without a code are dropped, as nothing could be
    // matched to them.
    return { can_toggle: reply.can_toggle === true, cities: listed.filter(({ code }) => code), ...ownOf(reply) };
  }

  const read = createRead<Access>(host, {
    url: () => (host.city.code() ? withQuery(PATH, { city: host.city.code() }) : undefined),
    bare: true,
    parse,
    onNews: paint,
    failure: FAILURE,
  });

  /** Nothing unless the person may switch: also after a failed read, when nobody knows whether they still may. */
  function cities(): readonly CityAccess[] | undefined {
    const { data, status } = read;
    if (!data?.can_toggle || status.failure) return undefined;
    // A city is left out only when `is_active` is exactly `false`; a missing flag keeps it.
    const closedDown = host.state.cities.filter(({ is_active: isActive }) => isActive === false);
    const present = data.cities.filter(({ code }) => !closedDown.some((city) => city.code === code));
    // One that the list lacks stands as the city that was asked for.
    const { open, updated_by, updated_at } = data;
    const others = host.state.cities
      .filter((city) => !closedDown.includes(city) && !data.cities.some(({ code }) => code === city.code))
      .map(({ code, title }) => ({ code, title: title || code, open, updated_by, updated_at }));
    return [...present, ...others].toSorted((one, other) => one.title.localeCompare(other.title, "ru"));
  }

  /** The open city refuses all but repairs. */
  function isClosed(): boolean {
    const { data } = read;
    // The city's own row goes before the reply's general value. With nothing read yet the result
    // is `false`, so a city does not count as closed until the server has said so.
    return (data?.cities.find(({ code }) => code === host.city.code()) ?? data)?.open === false;
  }

  async function toggle(code: string): Promise<void> {
    const city = cities()?.find((each) => each.code === code);
    if (!city || command.isSending()) return;
    const { title, open: wasOpen } = city;
    const question = wasOpen
      ? `Закрыть инвентаризацию города ${title}? Смотреть склад можно будет, ремонт останется доступен.`
      : `Открыть инвентаризацию города ${title}?`;
    // Checked again because another switch may have been sent while the question stood open.
    if (!(await host.confirm(question)) || command.isSending()) return;
    // Sent before the paint, so that the paint can show the switches as busy. `wasOpen` was taken
    // before the question, so the request is the one the person agreed to, whatever was read
    // meanwhile.
    const sending = command.send({ path: PATH, body: { open: !wasOpen, city: code } });
    paint();
    const outcome = await sending;
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "accepted") {
      const now = parse(outcome.reply);
      // Only the list is replaced; the permission and the general fields stay as read. A reply
      // without cities changes nothing here and leads to a new read instead.
      read.amend((data) => (now.cities.length ? { ...data, cities: now.cities } : data));
      if (!now.cities.length) void read.refresh();
      host.toast(`Инвентаризация ${wasOpen ? "закрыта" : "открыта"} · ${title}`, "success");
      void switched?.();
    }
    // Runs after success and failure alike, to lift the busy state.
    paint();
  }

  return { read, cities, isClosed, toggle, isSwitching: () => command.isSending() };
}
