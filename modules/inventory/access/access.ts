// A city's inventory is open or closed for changes. Who may switch that is the server's to say.
import type { Host } from "../../../contracts/host";
import type { InventoryAccessReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";

const PATH = "/api/inventory-access";
const FAILURE = "Ошибка доступа";

export type CityAccess = InventoryAccessReply["cities"][number];

interface AccessOptions {
  paint(): void;
  /** A city was opened or closed. */
  switched?(): unknown;
}

export function createAccess(host: Host, { paint, switched }: AccessOptions) {
  const command = createCommand(host, { failure: "Не удалось переключить доступ" });

  function parse(reply: Reply): InventoryAccessReply {
    if (typeof reply.city !== "string" || !Array.isArray(reply.cities)) throw new Error(FAILURE);
    return reply as unknown as InventoryAccessReply;
  }

  const read = createRead<InventoryAccessReply>(host, {
    url: () => (host.city.code() ? withQuery(PATH, { city: host.city.code() }) : undefined),
    ...{ parse, onNews: paint, failure: FAILURE },
  });

  /** Nothing unless the person may switch: also after a failed read, when nobody knows whether they still may. */
  function cities(): readonly CityAccess[] | undefined {
    const { data, status } = read;
    if (!data?.can_toggle || status.failure) return undefined;
    const closedDown = host.state.cities.filter(({ is_active: isActive }) => isActive === false);
    const present = data.cities.filter(({ code }) => !closedDown.some((city) => city.code === code));
    return present.toSorted((one, other) => one.title.localeCompare(other.title, "ru"));
  }

  async function toggle(code: string): Promise<void> {
    const city = cities()?.find((each) => each.code === code);
    if (!city || command.isSending()) return;
    const { title, open: wasOpen } = city;
    const question = wasOpen
      ? `Закрыть инвентаризацию города ${title}? Смотреть склад можно будет, ремонт останется доступен.`
      : `Открыть инвентаризацию города ${title}?`;
    if (!(await host.confirm(question)) || command.isSending()) return;
    const sending = command.send({ path: PATH, body: { open: !wasOpen, city: code } });
    paint();
    const outcome = await sending;
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "accepted") {
      const { cities: now } = parse(outcome.reply);
      read.amend((data) => ({ ...data, cities: now }));
      host.toast(`Инвентаризация ${wasOpen ? "закрыта" : "открыта"} · ${title}`, "success");
      void switched?.();
    }
    paint();
  }

  return { read, cities, toggle, isSwitching: () => command.isSending() };
}
