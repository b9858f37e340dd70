// What is done for many people at once.
import { copyText } from "../../../lib/dom/clipboard";
import { formatPhone } from "../../../lib/domain/phone";
import { globals } from "../../../lib/globals";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { asNumber } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { report } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import type { Team } from "../context";
import { type Filters, withPhones } from "./selection";

/** The server fetches at most this many photos at a time. */
const AVATAR_BATCH = 60;

/**
 * Both tools read the city, the people or the filters at the moment they are called, so one set of
 * them serves the whole life of the screen.
 */
export function createTools({ host, employees }: Team) {
  // Runs under the upload time limit, as the server gathers a batch of photos within the request.
  const sync = createCommand(host, { failure: "Ошибка", keyField: false, limitMs: UPLOAD_LIMIT_MS });

  async function copyPhones(filters: Filters): Promise<void> {
    // withPhones gives nothing until a level is chosen, so copying with "all" ends in the error
    // message below.
    const lines = withPhones(employees(), filters).map(
      ({ full_name, phone }) => `${full_name} — ${formatPhone(phone)}`,
    );
    // Success is announced only after the clipboard has taken the text.
    if (!lines.length) host.toast("В этом фильтре нет телефонов", "error");
    else if (!(await copyText(lines.join("\n")))) host.toast("Не удалось скопировать", "error");
    else
      host.toast(
        `Скопировано: ${lines.length} ${pluralize(lines.length, "телефон", "телефона", "телефонов")}`,
        "success",
      );
  }

  async function fetchTelegramPhotos(control: HTMLElement): Promise<void> {
    const outcome = await sync.send({
      path: "/api/employees/sync-tg-avatars",
      body: { city: host.city.code() },
      control,
    });
    // Past this line the outcome is an accepted one, the only kind whose reply is read here.
    if (!report(host, outcome) || outcome.kind !== "accepted") return;
    const { updated, no_photo, no_id, batch } = outcome.reply;
    const [loaded, withoutPhoto, unknown] = [updated, no_photo, no_id].map((count) => asNumber(count));
    const counts = `Фото из Telegram: +${loaded} загружено · без фото/приват ${withoutPhoto} · не в боте ${unknown}`;
    // A full batch of 60 may have left people over, so the message asks for another run; 59 does
    // not.
    host.toast(asNumber(batch) >= AVATAR_BATCH ? `${counts} · повтори для следующей партии` : counts);
    // Reads the team again, so that the new photos reach the cards.
    await globals.loadTeam();
  }

  return { copyPhones, fetchTelegramPhotos };
}
