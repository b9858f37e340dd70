// The camera and the power bank. A save is never queued: without a network it has to be repeated.
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { classes } from "../../../lib/dom/marks";
import { paintText } from "../../../lib/dom/paint";
import { holdValue, isUntouched } from "../../../lib/dom/patch-fields";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { myUrl, portalHomeContext, portalProfileReadOnly } from "../cabinet";

const parseGear = ({ camera, powerbank }: Reply) => ({ camera: asText(camera), powerbank: Boolean(powerbank) });

export function createGear(host: Host) {
  const { todayGear, gearCamera, gearPowerbank, gearSaveBtn, gearRetryBtn, gearStatus } = findElements({
    todayGear: "form",
    gearCamera: "input",
    gearPowerbank: "input",
    gearSaveBtn: "button",
    gearRetryBtn: "button",
    gearStatus: "element",
  });
  const command = createCommand(host, { asksAgain: true, failure: "Ошибка", keyField: false });

  /** A save has failed, and nobody has repeated it yet. */
  let isUnsaved = false;

  function say(text: string, mark?: "is-err" | "is-ok"): void {
    gearStatus.className = classes("today-gear-status", mark);
    paintText(gearStatus, text);
  }

  const gear = createRead(host, {
    url: () => myUrl("/api/my/gear"),
    parse: parseGear,
    /** On a slow line it may come after the person has typed, or under the hand that is about to. */
    paint(saved) {
      // Of somebody else's cabinet, nothing was typed yet.
      if (!saved) isUnsaved = false;
      const settle = [gearCamera, gearPowerbank].filter((field) => !saved || isUntouched(field)).map(holdValue);
      gearCamera.defaultValue = saved?.camera ?? "";
      gearPowerbank.defaultChecked = saved?.powerbank ?? false;
      for (const show of settle) show();
      globals.renderCameraOptions();
    },
    onStatus({ failure }) {
      if (!isUnsaved) say(failure?.message ?? "", failure && "is-err");
      gearRetryBtn.hidden = !failure;
    },
    failure: "Не удалось загрузить снаряжение",
  });

  async function saveMyGear(): Promise<void> {
    if (command.isSending()) return;
    if (portalProfileReadOnly()) return host.toast("Кабинет открыт только для просмотра", "warn");
    const body = { camera: gearCamera.value.trim(), powerbank: gearPowerbank.checked };
    if (!body.camera) {
      say("Укажи камеру", "is-err");
      return gearCamera.focus();
    }
    // What the person has left alone, their manager may have changed since.
    const before = {
      ...(!isUntouched(gearCamera) && { camera: gearCamera.defaultValue }),
      ...(!isUntouched(gearPowerbank) && { powerbank: gearPowerbank.defaultChecked }),
    };
    const { key } = portalHomeContext();
    say("Сохраняю…");
    const path = myUrl("/api/my/gear");
    const outcome = await command.send({ path, body: { ...body, before }, control: gearSaveBtn });
    const isSame = portalHomeContext().key === key;
    isUnsaved = isSame && isFailed(outcome);
    if (!isSame) return say("");
    if (isFailed(outcome)) return say(outcome.message, "is-err");
    // An answer that is still on its way is older.
    gear.amend(() => parseGear({ ...body, ...(outcome.kind === "accepted" && outcome.reply) }));
    gearRetryBtn.hidden = true;
    say("Сохранено ✓ — менеджер уже видит", "is-ok");
  }

  function onSubmit(event: Event): void {
    event.preventDefault();
    void saveMyGear();
  }

  todayGear.addEventListener("submit", onSubmit, { signal: host.signal });
  bindActions(host, todayGear, { click: { "gear-retry": () => gear.reload() } });
  return gear;
}
