// Whether and when the photographer works in the autumn. Managers edit the same record, so a save names its revision.
import type { Host } from "../../../contracts/host";
import type { AutumnStatusRecord } from "../../../contracts/portal-profile";
import { findElements } from "../../../lib/dom/elements";
import { asNumber, asRecord, asText, asTexts, isRecord } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { portalProfileReadOnly } from "../cabinet";
import { lockInPreview, onSubmit } from "./forms";
import { statusLine } from "./status-line";

const AUTUMN_PATH = "/api/my/autumn-status";

/**
 * Reads, refusals and accepted saves all pass through here, so the form meets one shape. An
 * unknown status becomes "undecided", and a blank date or time becomes null.
 */
function parseAutumn(value: unknown): AutumnStatusRecord {
  const item = asRecord(value);
  return {
    status: item.status === "stay" || item.status === "leaving" ? item.status : "undecided",
    desiredShiftsPerWeek: asNumber(item.desiredShiftsPerWeek),
    lastWorkday: asText(item.lastWorkday) || null,
    availableDays: asTexts(item.availableDays),
    availableFrom: asText(item.availableFrom) || null,
    availableTo: asText(item.availableTo) || null,
    canHelpOtherCity: Boolean(item.canHelpOtherCity),
    revision: asNumber(item.revision),
  };
}

export function createAutumn(host: Host) {
  const page = findElements({
    portalAutumnStatusForm: "form",
    autumnSelfStatus: "select",
    autumnSelfShifts: "input",
    autumnSelfLastDay: "input",
    autumnSelfFrom: "input",
    autumnSelfTo: "input",
    autumnSelfHelp: "input",
    autumnSelfSave: "button",
    autumnSelfSaveState: "element",
  });
  const form = page.portalAutumnStatusForm;
  const days = [...form.querySelectorAll<HTMLInputElement>(".autumn-self-days input")];
  const command = createCommand(host, { asksAgain: true, failure: "Не удалось сохранить график" });
  const say = statusLine(page.autumnSelfSaveState);
  // The revision of the record that the form stands on. It goes out as `expectedRevision`, so it
  // may change only together with the fields or after an accepted save.
  let revision = 0;
  // While this is true, a finished read must not paint over what the person has typed.
  let isEdited = false;
  /** The save that is on its way knows nothing of it. */
  let isEditedSinceSend = false;

  // Setting a value from code fires no input event, so this is called after filling the form as
  // well as on typing.
  function requireLastDay(): void {
    page.autumnSelfLastDay.required = page.autumnSelfStatus.value === "leaving";
  }

  function applyMyAutumnStatus(item: AutumnStatusRecord): void {
    revision = item.revision;
    // The form now equals the record, so neither flag has anything left to protect.
    isEdited = isEditedSinceSend = false;
    page.autumnSelfStatus.value = item.status;
    page.autumnSelfShifts.value = String(item.desiredShiftsPerWeek);
    page.autumnSelfLastDay.value = item.lastWorkday ?? "";
    page.autumnSelfFrom.value = item.availableFrom ?? "";
    page.autumnSelfTo.value = item.availableTo ?? "";
    page.autumnSelfHelp.checked = item.canHelpOtherCity;
    // Each box is set either way, so a day that was removed elsewhere loses its tick here.
    for (const day of days) day.checked = item.availableDays.includes(day.value);
    requireLastDay();
  }

  const record = createRead(host, {
    url: () => AUTUMN_PATH,
    bare: true,
    parse: (reply) => parseAutumn(reply.item),
    // When the form is edited, the record is passed over together with its revision. The next save
    // then still names the revision that the person started from, and the server can notice a
    // change made in between.
    paint: (item) => item && !isEdited && applyMyAutumnStatus(item),
    onStatus: ({ failure }) => say(failure?.message ?? "", failure && "is-err"),
    failure: "Не удалось загрузить график",
  });

  async function saveMyAutumnStatus(): Promise<void> {
    if (portalProfileReadOnly() || command.isSending()) return;
    // The body is fixed before sending, so anything typed afterwards is not part of this save.
    const body = {
      status: page.autumnSelfStatus.value || "undecided",
      desiredShiftsPerWeek: asNumber(page.autumnSelfShifts.value),
      lastWorkday: page.autumnSelfLastDay.value || null,
      availableDays: days.filter(({ checked }) => checked).map(({ value }) => value),
      availableFrom: page.autumnSelfFrom.value || null,
      availableTo: page.autumnSelfTo.value || null,
      canHelpOtherCity: page.autumnSelfHelp.checked,
      expectedRevision: revision,
    };
    // A read that is still on its way would bring back the record from before this save.
    record.clear();
    // Lowered right before sending, so from here on it tells only of typing that this save does
    // not carry.
    isEditedSinceSend = false;
    say("Сохраняю…");
    const outcome = await command.send({ path: AUTUMN_PATH, body, control: page.autumnSelfSave });
    if (isFailed(outcome)) {
      // A refusal may bring the present record. The form then takes it with its revision, and the
      // next save names that one. Without it, the fields and `isEdited` stay as they are.
      if (outcome.reply.current) applyMyAutumnStatus(parseAutumn(outcome.reply.current));
      say(outcome.message, "is-err");
    } else if (outcome.kind === "accepted") {
      // `parseAutumn` makes a record out of anything, so a reply without an item has to be told
      // apart first, or blank values would fill the form.
      const saved = isRecord(outcome.reply.item) ? parseAutumn(outcome.reply.item) : undefined;
      // Typing during the save keeps its fields and takes over only the new revision. If 7 was
      // sent and the reply says 8, the next save expects 8 and does not collide with this one.
      // With no typing, the saved record fills the form, or a fresh read does when the reply has
      // none.
      isEdited = isEditedSinceSend;
      if (isEdited) revision = saved?.revision ?? revision;
      else if (saved) applyMyAutumnStatus(saved);
      else await record.reload();
      // Asked again, because the person may have begun to type while the reload was awaited.
      if (isEdited) say("Есть несохранённые изменения");
      else say("Сохранено ✓", "is-ok");
      host.toast("Осенний график сохранён", "success");
    }
  }

  function onInput(): void {
    // The first flag holds off reads, the second tells a save on its way that it is already
    // behind.
    isEdited = isEditedSinceSend = true;
    // A refusal stays until the next save.
    if (page.autumnSelfSaveState.classList.contains("is-ok")) say("Есть несохранённые изменения");
    requireLastDay();
  }

  onSubmit(host, form, saveMyAutumnStatus);
  form.addEventListener("input", onInput, { signal: host.signal });

  return {
    async open(visit: { signal: AbortSignal }): Promise<void> {
      lockInPreview(form.elements);
      // Whoever may only look gets this note, and no record is read for them.
      if (portalProfileReadOnly()) say("Редактирует только сам сотрудник");
      else await record.reload(visit);
    },
  };
}
