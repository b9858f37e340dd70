/*
 * Builds the modal in which a city's shooting points are searched and edited, and keeps one such
 * dialog at a time in the module's active variable. Clicks, typed text and form submits either
 * change the local choices (search text, archive switch, open form) or go to the session, which
 * talks to the server. Both ways end in paint(), which patches the dialog from session.view() and
 * the choices together. A form is closed only after the session has answered that its change was
 * confirmed, so a failed save leaves the typed text in place.
 */
import type { Host } from "../../../contracts/host";
import type { PointChange } from "../../../contracts/points";
import { patch } from "../../../lib/dom/patch";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { type DirectoryView, directoryHtml, formActionOf, type PointForm } from "./markup";
import { createSession, type PointDirectoryOptions } from "./session";

const COLLECT_QUESTION =
  "Добавить существующие названия в справочник? Сокращения и похожие места автоматически не объединяются.";

let active: { dialog: HTMLDialogElement; isInUse(): boolean; paint(): void; close(): void } | undefined;

/** Nothing for a merge that lacks its target or its confirmation. */
function changeOf({ action, card, isSamePlace }: PointForm, fields: FormData): PointChange | undefined {
  const text = (name: string) => asText(fields.get(name)).trim();
  const id = card?.id ?? "";
  if (action === "create") return { action, name: text("name") };
  if (action === "rename") return { action, id, name: text("name") };
  if (action === "alias") return { action, id, alias: text("alias") };
  // Archive and restore are what is left here, and they need nothing but the card's id.
  if (action !== "merge") return { action, id };
  // The opened card is the source, the selected point the target: with "Причал" open and
  // "Набережная" selected, sourceId belongs to "Причал".
  return isSamePlace && text("targetId") ? { action, sourceId: id, targetId: text("targetId") } : undefined;
}

function createDialog(host: Host, options: PointDirectoryOptions) {
  const dialog = Object.assign(document.createElement("dialog"), { className: "dialog pd-dialog" });
  dialog.setAttribute("aria-labelledby", "pointDirectoryTitle");
  const life = new AbortController();
  const { signal } = life;
  // The added dialog.open makes the session drop a read that returns after closing. paint uses
  // session and choices, which have no value yet at this point, so createSession must not call it
  // before it returns.
  const session = createSession(host, { ...options, isCurrent: () => dialog.open && options.isCurrent() }, paint);
  const choices: Pick<DirectoryView, "query" | "showsArchived" | "form"> = { query: "", showsArchived: false };
  // Only ever rises, so opening the same card twice still gives two different form keys.
  let formSerial = 0;

  function paint(): void {
    const view = session.view();
    dialog.setAttribute("aria-busy", String(view.isBusy));
    patch(dialog, directoryHtml({ ...view, ...choices, cityTitle: options.cityTitle || options.city }));
  }

  // Merges into the choices and paints at once. An explicit undefined is copied too, which is how
  // finish() closes the form.
  function choose(next: Partial<typeof choices>): void {
    Object.assign(choices, next);
    paint();
  }

  function changeForm(next: Partial<PointForm>): void {
    // With no form open the result stays undefined, so a late change event cannot open one.
    choose({ form: choices.form && { ...choices.form, ...next } });
  }

  /** No field takes the focus: on a phone the keyboard would cover the form. */
  function edit(id?: string): void {
    // No id, or an id that has left the list, finds no card, and the form then opens for a new
    // point.
    const card = session.view().directory?.items.find((known) => known.id === id);
    formSerial += 1;
    choose({ form: { serial: formSerial, card, action: card ? "rename" : "create", isSamePlace: false } });
    dialog.querySelector("form")?.scrollIntoView({ block: "nearest" });
  }

  async function finish(saving: Promise<boolean>): Promise<void> {
    if (await saving) choose({ form: undefined });
  }

  async function collect(action: "initialize" | "import"): Promise<void> {
    if (await host.confirm(COLLECT_QUESTION)) await finish(session.change({ action }));
  }

  function submit(event: SubmitEvent): void {
    event.preventDefault();
    if (!choices.form || !(event.target instanceof HTMLFormElement)) return;
    // Read before the session starts: its first paint disables the fieldset, and disabled controls
    // are left out of FormData.
    const fields = new FormData(event.target);
    const wanted = changeOf(choices.form, fields);
    if (wanted) void finish(session.change(wanted, asText(fields.get("reason"))));
    else session.say({ text: "Выберите основную точку и подтвердите, что это одно место.", isError: true });
  }

  function closed(): void {
    life.abort();
    dialog.remove();
    // A replaced dialog may finish closing after its successor was stored; the comparison keeps it
    // from clearing the successor.
    if (active?.dialog === dialog) active = undefined;
  }

  // Listeners hang on the dialog's own signal and go with it. The host's abort arrives through
  // modal.close, and that listener is removed on closing too, so a longer-lived host does not hold
  // on to a closed dialog.
  const scoped = { ...host, signal };
  const modal = createModal(scoped, dialog, { isLocked: () => session.view().isBusy, backdrop: false, closed });
  host.signal.addEventListener("abort", modal.close, { signal });
  dialog.addEventListener("submit", submit, { signal });
  bindActions(scoped, dialog, {
    click: {
      "pd-reload": session.load,
      "pd-repeat": () => finish(session.repeat()),
      "pd-new": () => edit(),
      "pd-card": (id) => edit(id),
      "pd-initialize": () => collect("initialize"),
      "pd-import": () => collect("import"),
    },
    input: { "pd-search": (_mark, field) => choose({ query: field.value }) },
    change: {
      "pd-archived": () => choose({ showsArchived: !choices.showsArchived }),
      "pd-same-place": () => changeForm({ isSamePlace: !choices.form?.isSamePlace }),
      "pd-action": (_mark, field) => changeForm({ action: formActionOf(field.value) ?? "create", isSamePlace: false }),
    },
  });

  document.body.append(dialog);
  modal.open();
  // Must follow modal.open(): while dialog.open is false, isCurrent() is false and load() would
  // only repaint without reading.
  void session.load().then(() => {
    // The close button, which takes the first focus, is disabled while the list loads.
    if (document.activeElement === dialog) dialog.querySelector("button")?.focus({ preventScroll: true });
  });
  return { dialog, paint, close: modal.close, isInUse: () => session.view().isCurrent || session.view().isBusy };
}

/** One at a time. Answers the dialog, or nothing when its opener is already gone. */
export function openPointDirectory(host: Host, options: PointDirectoryOptions): HTMLDialogElement | undefined {
  if (!options.city || !options.isCurrent()) return undefined;
  // A dialog that is current or busy is kept as it is, and the options of this call are ignored.
  // One that is neither is closed and built anew.
  if (active?.isInUse()) {
    active.paint();
    active.dialog.focus();
  } else {
    active?.close();
    active = createDialog(host, options);
  }
  return active.dialog;
}
