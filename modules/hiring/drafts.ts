/**
 * The device's drafts of a dialog that makes a new lead or interview. A draft belongs to the city that its form names, and
 * its key is the key of its creation.
 *
 *   drafts.begin(isNew);      // the form is reset and about to be shown
 *   await drafts.attach();    // its selects are filled: the newest draft comes back if it has a name and nobody is typing
 *   drafts.submit((key) => writes.createLead(city, fields, attribution, key));
 */
import type { HiringList } from "../../contracts/hiring";
import type { Host } from "../../contracts/host";
import type { HiringDraft } from "../../contracts/outbox";
import { html } from "../../lib/dom/html";
import { paint, paintStatus } from "../../lib/dom/paint";
import { cityDateIso } from "../../lib/domain/dates";
import { formatPhone } from "../../lib/domain/phone";
import { newClientKey } from "../../lib/net/client-key";
import { onServerClock } from "../../lib/net/server-clock";
import { asText, errorMessage } from "../../lib/parse";
import { isField } from "../../lib/screen/form-fields";
import { offerDraft } from "../../lib/screen/offered-draft";
import type { Outcome } from "../../lib/screen/outcome";

const HIRING_LOCAL_DRAFT_FIELDS = `name phone telegram age comment chatUrl scheduledDate time smsEnabledOverride
  smsConsentConfirmed sourceCode recruiterEmployeeId campaignDetail sourceCampaign sourceDetail`.split(/\s+/);

type Values = Record<string, unknown>;

interface Opening {
  /** The form's. The shell may stand on another. */
  city: string;
  shellCity: string;
  actor: string;
  key: string;
  defaults: Values;
  changed: Set<string>;
  edits: number;
  isReady: boolean;
  isSending: boolean;
  /** The device did not take the last change. */
  hasFailed: boolean;
  /** What the device holds, by key. */
  saved: Map<string, Values>;
  /** The drafts whose meeting was still to come when they were kept, and would now be booked into the past. */
  outdated: Set<string>;
  /** What was last submitted under the key. */
  intent?: string;
}

interface DraftOptions {
  /** The fields were set by script: what depends on them follows. */
  restored?(): void;
}

export function createDrafts(host: Host, form: HTMLFormElement, kind: HiringList, { restored }: DraftOptions = {}) {
  const device = globalThis.TarkelPWA;
  const chooser = Object.assign(document.createElement("select"), {
    className: "input",
    ariaLabel: "Черновики на телефоне",
  });
  const status = Object.assign(document.createElement("p"), { className: "note", role: "status" });
  const box = Object.assign(document.createElement("section"), { className: "hiring-drafts", hidden: true });
  chooser.toggleAttribute("data-hiring-draft-select");
  status.toggleAttribute("data-hiring-draft-state");
  box.toggleAttribute("data-hiring-local-draft");
  paint(box, html`<label class="field"><span class="field-label">Черновики на телефоне</span></label>`);
  box.firstElementChild?.append(chooser);
  box.append(status);
  // Below the fields, which would slide from under a hand otherwise.
  form.querySelector(".editor-body")?.append(box);

  let opening: Opening | undefined;
  /** A restore never reads a draft in the middle of its write, and a clear never comes before a save. */
  let line: Promise<unknown> = Promise.resolve();

  const fields = () =>
    [...form.elements].filter(isField).filter(({ name }) => HIRING_LOCAL_DRAFT_FIELDS.includes(name));
  const values = (): Values =>
    Object.fromEntries(
      fields().map((field) => [
        field.name,
        field.type === "checkbox" ? String(field.matches(":checked")) : field.value,
      ]),
    );
  const chosenCity = () => form.querySelector<HTMLSelectElement>("[name=city]")?.value || host.city.code();
  const isCurrent = (own: Opening) =>
    own === opening &&
    own.shellCity === host.city.code() &&
    own.actor === device?.actingRef() &&
    !device.OFFLINE.paused;

  function inTurn(own: Opening, work: () => Promise<unknown>, trouble: (message: string) => string): Promise<unknown> {
    line = line
      .then(() => own.actor === device?.actingRef() && work())
      .catch((error) => isCurrent(own) && paintStatus(status, trouble(errorMessage(error)), true));
    return line;
  }

  function offer({ saved, key }: Opening): void {
    const labelOf = ({ name, phone }: Values) =>
      asText(name).trim() || formatPhone(asText(phone)) || "Незаконченная запись";
    const options = [...saved].map(([draftKey, draft]) => new Option(labelOf(draft), draftKey));
    chooser.replaceChildren(new Option("Новая запись", ""), ...options);
    chooser.value = saved.has(key) ? key : "";
    box.classList.toggle(
      "has-others",
      [...saved.keys()].some((other) => other !== key),
    );
  }

  function isOutdated({ fields: { scheduledDate }, savedAt }: HiringDraft): boolean {
    const keptOn = cityDateIso(host.city.timezone(), new Date(onServerClock(savedAt)));
    return keptOn <= asText(scheduledDate) && asText(scheduledDate) < host.city.today();
  }

  function restore(own: Opening, key = newClientKey()): void {
    const draft = own.saved.get(key);
    for (const field of fields()) {
      const kept = own.outdated.has(key) && field.name === "scheduledDate" ? undefined : draft?.[field.name];
      const value = asText(kept ?? own.defaults[field.name]);
      if (field instanceof HTMLInputElement && field.type === "checkbox") field.checked = value === "true";
      else field.value = value;
    }
    Object.assign(own, { key, intent: undefined });
    offer(own);
    restored?.();
    const said = "Черновик восстановлен. Проверьте источник и данные перед отправкой";
    paintStatus(status, draft ? said : "Новая запись · введённые данные сохраняются на телефоне", draft !== undefined);
  }

  function store(own: Opening): Promise<unknown> {
    const [{ key, city, saved }, draft] = [own, values()];
    async function write(): Promise<void> {
      await device?.saveDeviceDraft(kind, city, draft, key);
      saved.set(key, draft);
      own.outdated.delete(key);
      own.hasFailed = false;
      if (!isCurrent(own)) return;
      offer(own);
      paintStatus(status, "Черновик сохранён на телефоне");
    }
    return inTurn(own, write, (message) => {
      own.hasFailed = true;
      return `Черновик не сохранён: ${message}`;
    });
  }

  /** Only while it holds what this window wrote: another window's newer draft survives. */
  function clear(own: Opening, key: string): Promise<unknown> {
    const { city, saved } = own;
    async function remove(): Promise<void> {
      await device?.clearDeviceDraft(kind, city, key, saved.get(key));
      saved.delete(key);
    }
    return inTurn(own, remove, (message) => `Запись принята; черновик не очищен: ${message}`);
  }

  /** Another city was chosen: what stands in the form goes along, and the drafts on offer are that city's. */
  function follow(own: Opening): void {
    const city = chosenCity();
    if (own.city === city) return;
    const isFilled = own.edits > 0 || own.saved.has(own.key);
    if (isFilled) void clear(own, own.key);
    Object.assign(own, { city, saved: new Map(), outdated: new Set(), isReady: false });
    if (!isFilled) return;
    own.edits += 1;
    void store(own);
  }

  function save(): void {
    if (!opening || !isCurrent(opening) || opening.isSending) return;
    opening.edits += 1;
    paintStatus(status, "Сохраняем черновик на телефоне…");
    void store(opening);
  }

  function begin(isEnabled = true): void {
    box.hidden = true;
    paintStatus(status, "");
    const place = { city: chosenCity(), shellCity: host.city.code(), actor: device?.actingRef() ?? "" };
    const own = { ...place, key: newClientKey(), defaults: values() };
    const fresh = {
      changed: new Set<string>(),
      edits: 0,
      isReady: false,
      isSending: false,
      hasFailed: false,
      saved: new Map(),
      outdated: new Set<string>(),
    };
    opening = isEnabled ? { ...own, ...fresh } : undefined;
  }

  async function attach(): Promise<void> {
    const own = opening;
    if (!own || !isCurrent(own) || own.isSending) return;
    follow(own);
    if (own.isReady) return;
    const { city } = own;
    for (const [name, value] of Object.entries(values())) if (!own.changed.has(name)) own.defaults[name] = value;
    box.hidden = false;
    offer(own);
    paintStatus(status, "Загружаем черновики…");
    const list = async () => {
      const drafts = (await device?.listDeviceDrafts(kind, city)) ?? [];
      if (!isCurrent(own) || own.city !== city) return;
      for (const draft of drafts) {
        own.saved.set(draft.clientKey, draft.fields);
        if (isOutdated(draft)) own.outdated.add(draft.clientKey);
      }
      if (!own.edits && !own.isSending) {
        const [newest] = drafts;
        // Without a name nobody sees whose source, comment and consent these are: it waits to be chosen.
        restore(own, asText(newest?.fields.name).trim() ? newest?.clientKey : undefined);
        return offerDraft(form.querySelector<HTMLInputElement>("[name=name]"), () => isCurrent(own) && restore(own));
      }
      offer(own);
      paintStatus(status, "Текущие поля сохраняются как отдельный черновик");
      if (!own.isSending) void store(own);
    };
    await inTurn(own, list, (message) => {
      own.hasFailed = true;
      return `Черновики недоступны: ${message}. Поля остаются в форме`;
    });
    own.isReady = own.city === city;
  }

  function choose(): void {
    const own = opening;
    if (!own) return;
    const [key, { edits, city }] = [chooser.value, own];
    const bring = async () => {
      const draft = key ? await device?.readDeviceDraft(kind, city, key) : undefined;
      if (!isCurrent(own) || own.city !== city || own.isSending || own.edits !== edits) return;
      if (draft) own.saved.set(key, draft.fields);
      if (draft || !key) return restore(own, draft?.clientKey);
      own.saved.delete(key);
      offer(own);
      paintStatus(status, "Черновик больше недоступен. Текущие поля сохранены", true);
    };
    void inTurn(own, bring, (message) => `Не удалось восстановить черновик: ${message}`);
  }

  /** An unchanged form is sent again under its key; a changed one gets a new key, and its draft moves there. */
  async function submit(send: (key: string) => Promise<Outcome>): Promise<Outcome> {
    const own = opening;
    if (!own) return send(newClientKey());
    const intent = JSON.stringify([values(), form.querySelector<HTMLSelectElement>("[name=city]")?.value]);
    if (own.intent !== undefined && own.intent !== intent) {
      const former = own.key;
      own.key = newClientKey();
      void store(own);
      void clear(own, former);
    }
    Object.assign(own, { intent, isSending: true });
    const outcome = await send(own.key);
    if (outcome.kind === "accepted" || outcome.kind === "queued") await clear(own, own.key);
    // What was on the device until the server refused it has taken its draft along.
    else void store(own);
    own.isSending = false;
    return outcome;
  }

  function heard({ target }: Event): void {
    if (opening && isCurrent(opening) && isField(target) && target.name === "city") follow(opening);
    if (target === chooser || !isField(target) || !HIRING_LOCAL_DRAFT_FIELDS.includes(target.name)) return;
    opening?.changed.add(target.name);
    save();
  }

  // On the document, so that the form's own listeners have brought source and recruiter into line first.
  for (const type of ["input", "change"]) {
    document.addEventListener(type, (event) => event.composedPath().includes(form) && heard(event), {
      signal: host.signal,
    });
  }
  chooser.addEventListener("change", choose, { signal: host.signal });

  function end(): void {
    opening = undefined;
  }

  /** Whether what was typed outlives the dialog. */
  const areKept = () => Boolean(opening && !opening.hasFailed && isCurrent(opening));

  return { begin, attach, submit, areKept, end };
}
