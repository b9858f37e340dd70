// The place of one form. It lives beside the lists, so that no repaint of theirs can touch what is typed.
import type { AcademyCatalogue, CatalogueVersion } from "../../../contracts/academy";
import type { Host } from "../../../contracts/host";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { tellEnding } from "../../../lib/screen/ending";
import type { FollowedWrite } from "../../../lib/screen/follow";
import { createForm, type Form } from "../../../lib/screen/form";
import { fieldOf, isField } from "../../../lib/screen/form-fields";
import { noticeHtml } from "../../../lib/screen/look/panels";
import { DISCARD_QUESTION } from "../../../lib/screen/modal";
import type { Outcome } from "../../../lib/screen/outcome";
import { nextOrder, rowOf } from "./catalogue";
import { type ContentKind, formHtml, readBody, typedValues, type Values } from "./forms";
import { exampleHtml, readMedia } from "./media-field";

export const PENDING = "Предложение сохранено на устройстве. Изменения появятся после проверки сервером.";
const NOT_SENT = "Предложение не отправлено. Текст остался в форме — проверь его и сохрани ещё раз";

export interface Subject {
  kind: ContentKind;
  /** Empty for a new record. */
  id: string;
  parentId: string;
  /** Values and version are of the same catalogue, or saving would undo a colleague's change unseen. */
  source: AcademyCatalogue | undefined;
  /** In place of the catalogue's row: what was typed before and not accepted. */
  typed?: { key: string; values: Values; message: string };
}

interface Desk {
  send(kind: ContentKind, body: Record<string, unknown>, current: CatalogueVersion): Promise<Outcome>;
  /** The writes of this device, as they stand now. */
  writes(): readonly FollowedWrite[];
  /** The kept proposal is on its way again. */
  resent(key: string): void;
  changed(): void;
  cancelled?(): void;
}

const textsIn = ({ element }: Pick<Opened, "element">) =>
  JSON.stringify([...element.elements].filter(isField).map(({ value }) => value));

function fill(element: HTMLFormElement, kind: ContentKind, values: Values): void {
  for (const [name, text] of Object.entries(typedValues(kind, values))) fieldOf(element, name).value = text;
}

interface Opened extends Subject {
  element: HTMLFormElement;
  form: Form;
  life: AbortController;
  /** The texts of a kept proposal as it was opened. Leaving loses none of it, for it stays on the device. */
  kept: string;
  testsVersion: string | undefined;
  /** The queued write's. */
  pendingKey: string;
}

export function createSlot(host: Host, place: HTMLElement, desk: Desk) {
  let opened: Opened | undefined;

  const isSettled = () => !opened || Boolean(opened.pendingKey);
  const isDirty = () => !isSettled() && opened?.form.isDirty() === true && textsIn(opened) !== opened.kept;

  function note(content = html``): void {
    paint(opened?.element.querySelector("[data-acadm-notice]"), content);
  }

  function lock(isLocked: boolean): void {
    const fields = opened?.element.querySelector<HTMLFieldSetElement>("[data-acadm-fields]");
    if (fields) fields.disabled = isLocked;
    mayPress(!isLocked);
    const cancel = opened?.element.querySelector("[data-acadm-cancel]");
    if (cancel) cancel.textContent = isLocked ? "Закрыть" : "Отмена";
  }

  function close(): void {
    opened?.life.abort();
    opened = undefined;
    paint(place, html``);
    place.hidden = true;
    desk.changed();
  }

  /** False when the person would rather keep what is typed. */
  async function leave(): Promise<boolean> {
    if (isDirty() && !(await host.confirm(DISCARD_QUESTION))) return false;
    if (opened) close();
    return true;
  }

  function mayPress(isAllowed: boolean): void {
    const submit = opened?.element.querySelector<HTMLButtonElement>("[type=submit]");
    if (submit) submit.disabled = !isAllowed;
  }

  function refuse(message: string): void {
    if (!opened) return;
    opened.pendingKey = "";
    lock(false);
    note();
    opened.form.showProblem(message);
  }

  /** The queue has moved on. */
  function hear(): void {
    const write = opened?.pendingKey && desk.writes().find(({ key }) => key === opened?.pendingKey);
    if (!opened || !write) return;
    if (write.state === "refused") {
      opened.typed = { key: write.key, values: write.body, message: write.message };
      refuse(write.message);
      // Until the catalogue is read again, the next press would be refused for the same reason.
      mayPress(false);
    } else if (write.state === "removed") {
      opened.typed = { key: write.key, values: write.body, message: "" };
      refuse(NOT_SENT);
    } else if (write.state === "confirmed") close();
  }

  /** What the catalogue holds by now, beside what is typed. The person decides by saving. */
  function compare(isUnseen = false): void {
    if (!opened?.id || !opened.source) return;
    const { kind, id, source, testsVersion, form, element } = opened;
    const now = rowOf(source, kind, id);
    if (!now) {
      note(noticeHtml({ text: "Этой записи больше нет в каталоге", icon: "triangle-alert", tone: "warn" }));
      return;
    }
    const isChanged = form.meet({ show: () => fill(element, kind, now), isUnseen }) !== "";
    if (!isChanged && kind === "question" && testsVersion !== source.offlineCurrent.dependentStateHash) {
      // Right answers are in no catalogue, so a colleague's change of them shows only in its version.
      const text = "Тесты за это время меняли. Сверь верные ответы перед сохранением";
      note(noticeHtml({ text, icon: "triangle-alert", tone: "warn" }));
    }
  }

  /** The catalogue was read anew. The form goes on from it, and says what a colleague has changed. */
  function adopt(source: AcademyCatalogue): void {
    const known = opened?.source?.offlineCurrent ?? null;
    if (!opened || isSettled() || isCanonicallyEqual(known, source.offlineCurrent)) return;
    const text = "Каталог загружен заново, текст на месте. Проверь его и сохрани ещё раз";
    opened.source = source;
    note(opened.typed && noticeHtml({ text }));
    compare();
  }

  function bind(subject: Subject, element: HTMLFormElement): Opened {
    const life = new AbortController();
    const own = { ...host, signal: AbortSignal.any([host.signal, life.signal]) };
    const { kind, id, parentId } = subject;
    const form = createForm(own, element, {
      read(fields) {
        if (kind === "lesson") showExample(readMedia(fields.text("media")).example);
        return readBody(kind, id, parentId, fields);
      },
      async send(body) {
        const current = opened?.source?.offlineCurrent;
        if (!current) throw new Error("Исходная версия формы не подтверждена. Загрузите каталог заново.");
        return desk.send(kind, body, current);
      },
      success: false,
      done(outcome) {
        void tellEnding(host, outcome.key, { waits: PENDING });
        if (opened?.form !== form) return;
        if (opened.typed) desk.resent(opened.typed.key);
        opened.typed = undefined;
        opened.pendingKey = outcome.key;
        lock(true);
        note(noticeHtml({ text: PENDING, icon: "clock" }));
        hear();
      },
    });
    const testsVersion = subject.source?.offlineCurrent.dependentStateHash;
    const kept = subject.typed ? textsIn({ element }) : "";
    return { ...subject, testsVersion, element, form, life, kept, pendingKey: "" };
  }

  async function open(subject: Subject): Promise<void> {
    if (!(await leave())) return;
    const { kind, id, source, typed } = subject;
    const row = source && rowOf(source, kind, id);
    paint(place, formHtml(kind, id, typed?.values ?? row));
    place.hidden = false;
    const element = place.querySelector("form");
    if (!element) return;
    if (!id && !typed) fieldOf(element, "ord").value = String(nextOrder(source, kind, subject.parentId));
    opened = bind(subject, element);
    if (typed) {
      opened.form.showProblem(typed.message);
      compare(true);
    }
    element.scrollIntoView({ block: "nearest", behavior: "smooth" });
    element.querySelector<HTMLElement>(".input")?.focus({ preventScroll: true });
    desk.changed();
  }

  function showExample(example?: string): void {
    const line = opened?.element.querySelector("[data-acadm-media]");
    paint(line, example ? exampleHtml(example) : html``);
    // After the form has shown what is wrong.
    if (example) requestAnimationFrame(() => line?.scrollIntoView({ block: "nearest" }));
  }

  function takeExample(): void {
    const example = opened?.element.querySelector("[data-acadm-example]")?.textContent;
    const field = opened && fieldOf(opened.element, "media");
    if (!field || !example) return;
    field.value = example;
    field.dispatchEvent(new Event("input", { bubbles: true }));
    field.focus();
    showExample();
  }

  place.addEventListener(
    "click",
    ({ target }) => {
      const control = target instanceof Element ? target.closest("button") : null;
      if (control?.matches("[data-acadm-take]")) takeExample();
      if (control?.matches("[data-acadm-cancel]")) void leave().then((isLeft) => isLeft && desk.cancelled?.());
    },
    { signal: host.signal },
  );

  return {
    /** The catalogue has been read again, or could not be. */
    resume: () => mayPress(!isSettled()),
    open,
    leave,
    hear,
    adopt,
    isDirty,
    /** The kept proposal that this form holds. */
    typedKey: () => opened?.typed?.key,
  };
}
