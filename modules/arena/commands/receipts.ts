// What happens on screen when a queued command is confirmed, refused or taken off the device.
import type { WriteBody } from "../../../contracts/outbox";
import { findElements } from "../../../lib/dom/elements";
import { asText } from "../../../lib/parse";
import { showStuckCommands } from "../../../lib/screen/arena-sender";
import { tellDone } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import type { Editor } from "../composer/editor";
import type { Arena } from "../context";

/** By the beginning of the entity's key. */
const TEXTS: readonly (readonly [entity: string, done: string, failed: string])[] = [
  ["arena-create:city", "Вызов отправлен", "Не удалось сохранить городскую зарубу"],
  ["arena:city", "Городская заруба обновлена", "Не удалось сохранить городскую зарубу"],
  ["arena-templates:", "Шаблон сохранён", "Операция с зарубой не выполнена"],
  ["arena-template:", "Шаблон убран", "Операция с зарубой не выполнена"],
  ["arena-seasons", "Сезон создан", "Операция с зарубой не выполнена"],
  ["arena-season:", "Сезон обновлён", "Операция с зарубой не выполнена"],
];

/**
 * The first matching beginning wins. A key such as `arena:city_pair:7` takes the "arena:city" row,
 * while `arena:photo_pair:7` matches none, so the empty array leaves both texts at their defaults.
 */
function textsOf({ entityKey }: WriteBody) {
  const [, done = "Заруба обновлена", failed = "Не удалось сохранить зарубу"] =
    TEXTS.find(([entity]) => asText(entityKey).startsWith(entity)) ?? [];
  return { done, failed };
}

/**
 * Keeps the latest list of writes in a closure, shared by two listeners: hear replaces it, and
 * settleForms rereads it whenever the editor restores.
 */
export function followReceipts(arena: Arena, editor: Editor): void {
  const { host, page, reads, model, choose } = arena;
  const { duelsWaiting } = findElements({ duelsWaiting: "element" });
  let writes: readonly FollowedWrite[] = [];

  // Clears and folds the form only while its trimmed title still equals the one that was sent, so
  // a new title typed in the meantime survives.
  function closeSeasonForm({ body }: FollowedWrite): void {
    const form = page.querySelector<HTMLDetailsElement>(".duel-season-create");
    if (!form || form.querySelector<HTMLInputElement>('[name="title"]')?.value.trim() !== body.title) return;
    for (const field of form.querySelectorAll("input")) field.value = "";
    form.open = false;
  }

  /** Whoever has gone on to another section meanwhile is left there. */
  function leaveForm({ key, body }: FollowedWrite): boolean {
    // Settling comes first because its result says which form the command belonged to. With
    // "city", the person is still there only if the create section shows `cities`. With no form,
    // it takes a body with a `duelId` and any section but create.
    const form = editor.settle(key, true);
    const { section, kind } = model().choices;
    const isStillThere = form
      ? section === "create" && (kind === "cities") === (form === "city")
      : Boolean(body.duelId) && section !== "create";
    const filter = asText(body.entityKey).startsWith("arena-create:city") ? "city" : "photo";
    if (isStillThere) void choose({ section: "arena", filter, search: "" });
    return isStillThere;
  }

  async function onConfirmed(write: FollowedWrite & { state: "confirmed" }): Promise<void> {
    const entity = asText(write.body.entityKey);
    // A new season is selected at once by the id in the receipt, before the reload below.
    if (entity === "arena-seasons") {
      closeSeasonForm(write);
      void choose({ seasonId: write.id });
    }
    // leaveForm runs for create commands only; its answer is kept because the section may change
    // during the reload.
    const leadsToCard = entity.startsWith("arena-create:") && leaveForm(write);
    // The card is looked up only after the reload has finished, since a new duel may not be on the
    // page before that. If it still isn't found, scrolling is skipped and the success text is
    // shown anyway.
    await reads.reloadAll();
    if (leadsToCard)
      page.querySelector(`[data-duel-card-id="${CSS.escape(write.id)}"]`)?.scrollIntoView({ block: "nearest" });
    tellDone(host, write.key, textsOf(write.body).done);
  }

  /** Also for commands that ended while the arena was not loaded. */
  function settleForms(): void {
    // Goes over the whole list each time, so the same finished key reaches `editor.settle`
    // repeatedly. Waiting commands are passed over.
    for (const { key, state } of writes) if (state !== "waiting") editor.settle(key, state === "confirmed");
  }

  // Stores the list before reacting to it. Each onConfirmed runs in this loop up to its first
  // await, so leaveForm settles its key and reads the result before settleForms goes over the same
  // keys. Toasts and reloads are for news only; forms, stuck commands and the repaint follow on
  // every call.
  function hear(known: FollowedWrite[]): void {
    writes = known;
    for (const write of known.filter(({ isNews }) => isNews)) {
      if (write.state === "confirmed") void onConfirmed(write);
      if (write.state !== "refused") continue;
      host.toast(write.message || textsOf(write.body).failed, "error");
      void reads.reloadAll();
    }
    settleForms();
    showStuckCommands(duelsWaiting, writes);
    arena.repaint();
  }

  // Until hear is first called the list is empty, so an earlier restore settles nothing.
  editor.onRestore(settleForms);
  followWrites(host, { operation: "arena" }, hear);
}
