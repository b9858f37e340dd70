// Making, extending and deleting a gallery.
import type { GalleryBaseline } from "../../../contracts/galleries";
import type { Host } from "../../../contracts/host";
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import { findElements } from "../../../lib/dom/elements";
import { paint } from "../../../lib/dom/paint";
import { newClientKey } from "../../../lib/net/client-key";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { asRecord, asText } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import { createCommand } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { moneyField } from "../../../lib/screen/money-field";
import { isFailed, report } from "../../../lib/screen/outcome";
import { NO_BASELINE } from "../../../lib/screen/photo-review/record";
import { myUrl, portalProfileReadOnly, refusesInPreview } from "../cabinet";
import { type GalleryList, ownOutbox } from "./list";
import { GALLERIES_PATH, galleryPath, titleOf } from "./record";

/** In the own cabinet every change of a gallery is a command of the outbox; anywhere else it is sent directly. */
export function galleryCommand(
  operation: string,
  gallery: { id: string; title: string; offlineState?: GalleryBaseline },
  readPath = GALLERIES_PATH,
): OfflineCommandOptions | undefined {
  const { id, offlineState: current } = gallery;
  // This check has to come first: a direct change needs no baseline, so only an outbox command may
  // fail for the lack of one.
  if (!ownOutbox()) return undefined;
  if (!current) throw new Error(NO_BASELINE);
  // The entity key is built from the id alone, so deleting and extending the same gallery name the
  // same entity.
  return {
    operation,
    city: current.gallery.city,
    entityKey: `gallery:${id}`,
    current,
    title: titleOf(gallery),
    readPath,
  };
}

/**
 * The button opens the dialog, the dialog sends the creation, and `done` handles the two good
 * endings: created on the server, or kept on the device. `share` is called only for the first, as
 * only that one brings a token.
 */
export function bindCreation(host: Host, list: GalleryList, share: (token: string, title: string) => unknown): void {
  const elements = findElements({ galleryDialog: "dialog", galleryAmount: "div", galleryCreateBtn: "button" });
  const creation = createCommand(host, { failure: "Не удалось создать галерею", isOneRecord: true });

  const dialog = createFormDialog<string, { title: string; amount: number }>(host, elements.galleryDialog, {
    fill: () =>
      paint(elements.galleryAmount, moneyField({ name: "amount", label: "Сумма", currency: host.city.currency() })),
    // The sum is rounded to a whole number, so 1499.6 is sent as 1500. The title passes through
    // titleOf, the same function that names galleries elsewhere.
    read: (fields) => ({ title: titleOf({ title: fields.text("title") }), amount: Math.round(fields.money("amount")) }),
    // `opening` is the key that begin() made for this opening of the dialog.
    send({ title, amount }, opening) {
      // A gallery with a sum is never queued: the queued creation carries only a title and a key,
      // and the amount would be lost. It has to reach the server directly.
      const outbox = list.canQueue() && !amount ? ownOutbox() : undefined;
      return creation.send({
        path: myUrl(GALLERIES_PATH),
        body: { title, ...(amount > 0 && { amount }) },
        // The next client's may have the same title and sum. A used key in the queue is refused later, photos and all.
        about: outbox ? `device:${opening}` : opening,
        enqueue: outbox && ((_body, clientKey) => outbox.enqueueOwn("gallery-create", { title, clientKey })),
      });
    },
    success: false,
    // Tells the outcome itself, which is why the dialog's own success message is turned off.
    async done(outcome) {
      // The ending is not awaited, since it may come much later; the list shows the device's copy
      // meanwhile.
      if (outcome.kind === "queued") {
        const waits = "Галерея сохранена на устройстве. Можно добавить фото.";
        void tellEnding(host, outcome.key, { done: "Галерея создана", waits });
        return list.lookAtDevice();
      }
      const { token, title } = asRecord(outcome.reply.gallery);
      host.toast("Галерея создана", "success");
      // Reloading and sharing run side by side, so the share does not wait for the list. Without a
      // token the second item is just a falsy value, which Promise.all accepts.
      await Promise.all([list.read.reload(), token && share(asText(token), asText(title))]);
    },
    // What was taken for lost may be there, and must show before it is made anew.
    failed: () => void list.read.refresh(),
  });

  // A fresh key for each opening keeps two galleries with the same title and sum apart.
  function begin(): void {
    if (portalProfileReadOnly()) host.toast("Просмотр как фотограф — создание недоступно", "warn");
    else dialog.open(newClientKey());
  }

  elements.galleryCreateBtn.addEventListener("click", begin, { signal: host.signal });
}

/**
 * Both changes go through one `send` and differ only in the table below. The list supplies the
 * gallery and is read again afterwards.
 */
export function createGalleryChanges(host: Host, list: GalleryList) {
  // `action` is the suffix given to galleryPath; deletion has none and is told apart by its
  // method.
  const changes = {
    delete: {
      command: createCommand(host, { failure: "Не удалось удалить" }),
      operation: "gallery.own_delete",
      method: "DELETE",
      action: "",
      success: "Галерея удалена",
    },
    extend: {
      command: createCommand(host, { failure: "Не удалось продлить галерею" }),
      operation: "gallery.extend",
      method: "POST",
      action: "/extend",
      success: "Галерея продлена ещё на 2 дня",
    },
  } as const;

  // `control` is the pressed element, handed on to the command.
  async function send(change: keyof typeof changes, id: string, control: HTMLElement): Promise<void> {
    const { command, operation, method, action, success } = changes[change];
    // Looked up at the moment of sending. If the gallery has left the list by then, nothing is
    // sent and nothing is said.
    const gallery = list.find(id);
    if (!gallery) return;
    // Undefined outside the own cabinet, and the command then goes out directly. In the own
    // cabinet a missing baseline throws here, before anything has been sent.
    const offline = galleryCommand(operation, gallery);
    const sent = await command.send({ path: myUrl(galleryPath(id, action)), method, body: {}, control, offline });
    const outcome = await answerTo(host, sent, AT_ONCE_MS);
    report(host, outcome, success, "Предложение сохранено на устройстве и ожидает подтверждения сервера");
    // What the outbox has delivered is read again by itself. After a refusal the next press stands on what is there now.
    if (sent.kind === "accepted" || isFailed(outcome)) await list.read.reload();
  }

  return {
    async extendGallery(id: string, control: HTMLElement): Promise<void> {
      // Extending asks no question, unlike deletion.
      if (!refusesInPreview(host)) await send("extend", id, control);
    },
    async deleteGallery(id: string, control: HTMLElement): Promise<void> {
      const gallery = list.find(id);
      // The preview is refused before the question is put, so nobody confirms a deletion that
      // cannot happen. The gallery is needed here for its title.
      if (refusesInPreview(host) || !gallery) return;
      const question = `Удалить галерею «${titleOf(gallery)}»? Клиент потеряет доступ к фото.`;
      // The list may change while the question is open, so only the id is passed on and `send`
      // finds the gallery afresh.
      if (await host.confirm(question)) await send("delete", id, control);
    },
  };
}
