/*
 * Shows the security dialog and puts what is filled in into the offline queue. openDialog gathers
 * choices from the saved snapshots, and show builds the form around them. On submit the form reads
 * a Proposal, asks for consent where a change would hit somebody else, and propose queues it;
 * followProposal then reports the server's verdict, even after the dialog has closed. While it is
 * open, a timer and window events close it when the account changes or writing is no longer
 * possible, and lock it when offline access goes off.
 */
import type { Host } from "../../contracts/host";
import type { MeantSignIn } from "../../contracts/offline-operations";
import { closest } from "../../lib/dom/dom";
import { dutiesLeft, SHUTS_OUT, shutsOut } from "../../lib/domain/account-access";
import { isAccountRole } from "../../lib/domain/account-roles";
import { MIN_PASSWORD_LENGTH } from "../../lib/domain/password";
import { asText, errorMessage } from "../../lib/parse";
import { readDataUrl } from "../../lib/screen/files/content";
import { shrinkPicture } from "../../lib/screen/files/picture";
import { followWrite } from "../../lib/screen/follow";
import { createForm } from "../../lib/screen/form";
import { type Fields, isField } from "../../lib/screen/form-fields";
import { createModal } from "../../lib/screen/modal";
import type { Outcome } from "../../lib/screen/outcome";
import { tellRefused } from "../../lib/screen/refused-writes";
import { type Choice, CREATION, choicesOf, EMPLOYEE_SIGN_IN, type FieldName } from "./choices";
import { engine, request, whenContextsSaved } from "./contexts";
import { dialogHtml, fieldsHtml, isPassword } from "./dialog-markup";
import { intent } from "./intents";
import { actorRef } from "./rows";

const WATCH_MS = 500;
const AVATAR_SIZE = { side: 512, square: true };
/**
 * Any of these on the window closes the dialog at once, without waiting for the next timer tick.
 */
const ENDING_EVENTS = ["tarkel:account-changing", "tarkel:offline-access-paused", "tarkel:offline-reads-invalidated"];
const OPTIONAL: readonly FieldName[] = ["telegram", "phone"];

interface Offered {
  choices: readonly Choice[];
  /** What the dialog was opened for. */
  meant?: Choice;
  /** What is filled in of it then. */
  defaults?: Choice["defaults"];
}

interface Proposal {
  choice: Choice;
  values: Record<string, unknown>;
}

/**
 * Closes the dialog shown last. It lives outside show so that a new dialog can close the one
 * before it.
 */
let closeShown: (() => void) | undefined;

/**
 * An empty list is refused only where a city is needed and the role is not observer. A new manager
 * without a city is refused, a new observer passes with []. Changing an existing account may leave
 * no city; the confirmation before sending covers that.
 */
function readCities(fields: Fields, { fields: asked, needsCity }: Choice): string[] {
  const cities = fields.list("cities");
  const isObserver = asked?.includes("role") && fields.text("role") === "observer";
  return cities.length || isObserver || !needsCity ? cities : fields.refuse("Оставь хотя бы один город");
}

/**
 * Reads and checks one field, choosing by its name. Passwords go through exact and the rest
 * through text; the repeat is compared with the exact password too.
 */
function readValue(name: FieldName, fields: Fields, choice: Choice, form: HTMLFormElement): unknown {
  const required = OPTIONAL.includes(name) ? undefined : "Заполни это поле";
  if (name === "avatar")
    return form.querySelector<HTMLInputElement>("[type=file]")?.files?.[0] ?? fields.refuse("Выбери фотографию", name);
  if (name === "cities") return readCities(fields, choice);
  if (name === "password" && fields.exact(name, required).length < MIN_PASSWORD_LENGTH)
    fields.refuse(`Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов`, name);
  if (name === "passwordRepeat" && fields.exact(name) !== fields.exact("password"))
    fields.refuse("Пароли не совпадают", name);
  return isPassword(name) ? fields.exact(name, required) : fields.text(name, required);
}

async function propose({ choice, values }: Proposal): Promise<Outcome> {
  const { label: title, operation, method, path, readPath, baseline } = choice;
  // Typed values come last and would win over a fixed one of the same name.
  const body = { ...choice.fixed, ...values };
  // A picked photo is shrunk and turned into a data URL, so the body holds text in place of a
  // file. The null that removes an avatar is no Blob and passes unchanged.
  if (body.avatar instanceof Blob) body.avatar = await readDataUrl(await shrinkPicture(body.avatar, AVATAR_SIZE));
  // The baseline of the choice is passed as a ready context, so request does not look among the
  // primed entries and the empty kind and target are not used.
  const context = { actor: actorRef(), value: { ...baseline }, readPath };
  const response = await request(path, { method, body }, { operation, kind: "", target: "", context, title });
  return { kind: "queued", key: (await response.json()).clientKey };
}

function show(
  host: Host,
  { choices, meant, defaults }: Offered,
  mayStay: () => boolean,
  isAccessOn: () => boolean,
): void {
  const life = new AbortController();
  const { signal } = life;
  const dialog = Object.assign(document.createElement("dialog"), {
    id: "securityOfflineDialog",
    className: "dialog dialog-wide",
  });
  dialog.setAttribute("aria-labelledby", "securityOfflineTitle");
  dialog.innerHTML = dialogHtml(choices).markup;
  const element = dialog.querySelector("form");
  const selector = dialog.querySelector("select");
  const area = dialog.querySelector("[data-fields]");
  // Checked before the dialog joins the page, so a failure leaves nothing behind in the document.
  if (!element || !selector || !area) throw new Error("The security dialog lacks its form");
  document.body.append(dialog);

  // replaceChildren inserts a string as plain text, so server messages and names are not parsed as
  // markup.
  const say = (text: string) => dialog.querySelector("[role=status]")?.replaceChildren(text);
  /** Nothing else is chosen beforehand: it would be somebody whose password is not meant. */
  const chosen = () => choices[selector.selectedIndex - 1];

  // Asks only when a known login of somebody else would really change: "n1" to "n2" asks, "n1"
  // kept or an empty field does not. Own changes and access offers pass at once.
  async function mayChangeLogin({ choice: { person, defaults }, values: { login } }: Proposal): Promise<boolean> {
    const present = asText(defaults?.login);
    if (!person || !present || !login || login === present) return true;
    return host.confirm(
      `Сменить логин этому человеку? ${person}. Новый логин — ${login}, под прежним войти будет нельзя.`,
    );
  }

  /** Whatever the settings say beside their own form for this. */
  async function mayChangeAccess({ choice: { person, access }, values }: Proposal): Promise<boolean> {
    if (!access) return true;
    // Where only cities are asked for, the present role stands in, so the consequences are worked
    // out for a full role and city set.
    const role = isAccountRole(values.role) ? values.role : access.role;
    const change = { role, cities: [values.cities ?? []].flat().map(asText) };
    // An account that is closed already cannot be shut out again, so the stronger question is kept
    // for one still open.
    const isShutOut = !access.isClosed && shutsOut(access, change);
    const outcome = [...dutiesLeft(host.state.cities, access, change), ...(isShutOut ? [SHUTS_OUT] : [])];
    const [question, okLabel] = isShutOut
      ? ["Закрыть вход этому человеку?", "Закрыть вход"]
      : ["Сменить доступ этому человеку?", "Сменить доступ"];
    // With no consequences to tell, nobody is asked and the change goes ahead.
    return !outcome.length || host.confirm([question, `${person}.`, ...outcome].join(" "), { danger: true, okLabel });
  }

  const form = createForm({ ...host, signal }, element, {
    read(fields): Proposal {
      const choice = chosen() ?? fields.refuse("Выбери действие", "choice");
      const names = choice.fields ?? [];
      return {
        choice,
        values: Object.fromEntries(names.map((name) => [name, readValue(name, fields, choice, element)])),
      };
    },
    async send(proposal) {
      // The second question comes only after a yes to the first. A no to either returns undefined
      // and nothing is queued.
      const isMeant = (await mayChangeLogin(proposal)) && (await mayChangeAccess(proposal));
      return isMeant ? propose(proposal) : undefined;
    },
    success: false,
    done(outcome, { values: proposal, isLate }) {
      // Following starts even for a late outcome, because the proposal is in the queue by then.
      // Clearing the fields is left out in that case.
      if (outcome.kind === "queued") followProposal(outcome.key, proposal);
      if (!isLate) {
        // Only passwords are emptied; the other fields keep what was sent.
        for (const field of area.querySelectorAll<HTMLInputElement>("[type=password]")) field.value = "";
        form.markClean();
      }
      say("Сохранено на устройстве — ждёт подтверждения сервера");
    },
  });

  /** Left in the queue, a refused proposal would hold back the next one about the same account. */
  function followProposal(key: string, { choice, values }: Proposal): void {
    // Following uses the host and not the dialog's own signal, so a verdict can come after
    // closing. This check keeps it from writing into a removed dialog.
    const isOpenYet = () => dialog.isConnected;
    followWrite(host, key, async (write) => {
      if (write.state === "confirmed" && isOpenYet()) {
        const isNewAccount = choice.operation === CREATION;
        // The next press would ask for the same account again.
        if (isNewAccount && chosen() === choice && !form.isDirty()) showChosen();
        // Must come after showChosen, which blanks the status line.
        say(isNewAccount ? `Аккаунт создан: @${asText(values.login).toLowerCase()}` : "Подтверждено сервером");
      }
      // The refusal is told only once the entry has really been taken out of the queue; if
      // discarding does not succeed, nothing is said here.
      if (write.state !== "refused" || !(await globalThis.TarkelPWA?.discardRejected(write.entry))) return;
      const { title } = write.entry.meta;
      tellRefused(host, write.message, title);
      if (isOpenYet()) say(`${title}:\n${write.message}`);
    });
  }

  const modal = createModal({ ...host, signal }, dialog, {
    backdrop: false,
    closed() {
      // Values are wiped before the element is removed, so typed passwords do not linger in
      // detached inputs.
      for (const field of [...element.elements].filter(isField)) field.value = "";
      clearInterval(timer);
      life.abort();
      dialog.remove();
    },
  });

  function watch(): void {
    // Two conditions, two results: a changed account or lost write permission closes the dialog,
    // while switched-off offline access keeps the text and disables everything but the dismiss
    // button. Nothing here enables the controls again.
    if (!mayStay()) modal.close();
    if (isAccessOn()) return;
    for (const control of dialog.querySelectorAll(":is(input, select, button):not([data-dialog-dismiss])")) {
      control.toggleAttribute("disabled", true);
    }
    say("Офлайн-доступ выключен. Введённые данные остаются в форме; закройте её после копирования.");
  }

  function showChosen(filled?: Choice["defaults"]): void {
    const choice = chosen();
    // The prefilled values are laid over a copy, so the shared choice keeps its own defaults for
    // the next time it is picked.
    if (area) area.innerHTML = fieldsHtml(choice && { ...choice, defaults: { ...choice.defaults, ...filled } }).markup;
    // Runs after the markup is replaced, so that the form starts from the new fields.
    form.begin();
    say("");
  }

  function rememberPasskey(event: Event): void {
    if (!closest(event, "[data-passkey-intent]")) return;
    intent("passkey-create").then(
      () => say("Запомнили на сутки. Напомним, когда будет интернет"),
      (error) => say(errorMessage(error)),
    );
  }

  // The closed handler reads this constant, so it must be set before anything can close the modal.
  const timer = setInterval(watch, WATCH_MS);
  selector.addEventListener("change", () => showChosen(), { signal });
  dialog.addEventListener("click", rememberPasskey, { signal });
  addEventListener("tarkel:offline-preference-changed", watch, { signal });
  for (const name of ENDING_EVENTS) addEventListener(name, modal.close, { signal });
  host.signal.addEventListener("abort", modal.close, { signal });
  // The earlier dialog goes before this one opens; otherwise two elements with the same id would
  // stand on the page.
  closeShown?.();
  closeShown = modal.close;
  modal.open();
  if (!meant) return;
  // One is added for the empty first option. Setting the index from code fires no change event, so
  // the fields are drawn by the call below.
  selector.selectedIndex = choices.indexOf(meant) + 1;
  showChosen(defaults);
  // A name that is typed at once would choose somebody else's row in the list of actions.
  area.querySelector<HTMLElement>(".input")?.focus();
}

/** "Доступ и безопасность": security proposals made from the sections that are saved on the device. */
export async function openDialog(host: Host, { employeeId, managerOf }: MeantSignIn = {}): Promise<boolean> {
  // Without the access object offline access counts as on, whereas canWrite below demands an
  // explicit true. If either says no, the answer is false and no dialog appears.
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const canWrite = () => globalThis.TarkelOfflineResources?.canWrite() === true;
  if (!isAccessOn() || !canWrite()) return false;
  // Taken before the first wait, so an account change during any of the waits below is noticed.
  const holds = engine().guard();
  // Freshly primed states must reach the store first, or the snapshots read next could lack them.
  await whenContextsSaved();
  if (!holds()) throw new Error("Аккаунт изменился");
  const sections = await engine().snapshots();
  if (!holds()) return false;
  const choices = choicesOf(sections);
  // A city in managerOf means creating an account; otherwise the sign-in of the given employee is
  // looked for. Ids are compared as text, so 7 matches "7". With no match the dialog opens with
  // nothing chosen.
  const meant = choices.find(({ operation, id }) =>
    managerOf ? operation === CREATION : operation === EMPLOYEE_SIGN_IN && asText(id) === employeeId,
  );
  const defaults = managerOf ? { role: "manager", cities: [managerOf] } : undefined;
  show(host, { choices, meant, defaults }, () => holds() && canWrite(), isAccessOn);
  return true;
}
