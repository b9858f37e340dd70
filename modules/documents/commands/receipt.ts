// What a dialog says of the write that it has handed to the device. It takes the next one once the server has answered.
import type { Host } from "../../../contracts/host";
import { paintText } from "../../../lib/dom/paint";
import { tellDone } from "../../../lib/screen/ending";
import type { FollowedWrite } from "../../../lib/screen/follow";
import { tellRefused } from "../../../lib/screen/refused-writes";
import type { Road } from "./road";

const CONFIRMED = "Изменение подтверждено сервером. Обновите исходную карточку перед следующим изменением.";

type Confirmed = FollowedWrite & { state: "confirmed" };

interface Place {
  /** An element of the dialog with the role "status". */
  line: HTMLElement;
  refused(write: FollowedWrite & { state: "refused" }): void;
}

/** For a dialog that has done its work, unless something was typed since. */
export function closeOnceSaved(host: Pick<Host, "toast">, dialog: { finish(): boolean }, done: string) {
  return ({ key }: Confirmed): string => {
    if (!dialog.finish()) return CONFIRMED;
    tellDone(host, key, done);
    return "";
  };
}

export function createReceipt(host: Pick<Host, "toast">, road: Road, { line, refused }: Place) {
  const nothing = { keys: new Set<string>(), isConfirmed: false };
  /** Of this opening of the dialog. */
  let own = nothing;
  const leave = line.closest("dialog")?.querySelector(".actions [data-dialog-dismiss]");

  return {
    /** The dialog is opened or closed: whatever still comes is for a toast. */
    begin(): void {
      own = { ...nothing, keys: new Set() };
      paintText(leave, "Отмена");
      paintText(line, "");
    },
    isWaiting: () => own.keys.size > 0,
    /** The dialog's last write has arrived. */
    isConfirmed: () => own.isConfirmed,
    /** `confirmed` answers what the line says then. */
    wait(keys: readonly string[], text: string, confirmed: (write: Confirmed) => string) {
      const asked = own;
      asked.keys = new Set(keys);
      asked.isConfirmed = false;
      // What has been handed on is not taken back by leaving.
      paintText(leave, "Закрыть");
      paintText(line, text);
      for (const key of keys) {
        road.follow(key, (write) => {
          asked.keys.delete(key);
          const isShown = asked === own;
          if (write.state === "refused") {
            if (isShown) {
              paintText(line, "");
              refused(write);
            } else tellRefused(host, write.message, write.entry.meta.title);
          } else if (isShown && write.state === "removed") paintText(line, "");
          else if (write.state === "confirmed" && isShown && !asked.keys.size) {
            asked.isConfirmed = true;
            paintText(line, confirmed(write));
          }
        });
      }
    },
  };
}
