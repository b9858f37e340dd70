/*
 * Lists, adds and removes the passkeys of the signed-in person. Adding takes three steps: the
 * server offers options, the platform creates a credential from them, and the server verifies it.
 * WebAuthn works with bytes and the server with JSON, so values are converted from base64url on
 * the way in and back to it on the way out. The list is read again after a successful change, and
 * `passkeys.data` also supplies the label for the question before removal.
 */
import type { PasskeyItem } from "../../../contracts/account-security";
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { whileDisabled } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { deviceLabel } from "../../../lib/domain/device-label";
import { b64urlToBuf, bufToB64url } from "../../../lib/net/base64url";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { failureHtml, noticeHtml, passkeyCard } from "./markup";

const NOT_REGISTERED = "Привязка отменена или не подтверждена";

function deviceHasPasskeys(): boolean {
  // `typeof` is safe on a name the browser does not define, and `navigator.credentials` is absent
  // outside secure contexts, hence the optional chaining.
  return typeof PublicKeyCredential === "function" && typeof navigator.credentials?.create === "function";
}

function parsePasskey(key: Record<string, unknown>): PasskeyItem {
  return {
    credential_id: asText(key.credential_id),
    label: asText(key.label),
    created_at: asText(key.created_at),
    last_used_at: asText(key.last_used_at),
  };
}

/** Only the byte members change. The platform judges the rest, and refuses malformed options by throwing. */
function creationOptions(options: Record<string, unknown>): PublicKeyCredentialCreationOptions {
  // The user and the excluded credentials both carry their id as base64url text, where the
  // platform wants bytes.
  const withByteId = (record: Record<string, unknown>) => ({ ...record, id: b64urlToBuf(asText(record.id)) });
  // The spread comes first so that the converted members replace the text ones. An
  // `excludeCredentials` that is no array is left as it came.
  const converted: object = {
    ...options,
    challenge: b64urlToBuf(asText(options.challenge)),
    user: withByteId(asRecord(options.user)),
    ...(Array.isArray(options.excludeCredentials) && {
      excludeCredentials: asRecords(options.excludeCredentials).map(withByteId),
    }),
  };
  // The cast checks nothing.
  return converted as PublicKeyCredentialCreationOptions;
}

async function createCredential(options: Record<string, unknown>): Promise<object> {
  // This rejects when the person cancels or the prompt times out; `add` turns that into its toast.
  const created = await navigator.credentials.create({ publicKey: creationOptions(options) });
  // `create` may resolve to null or to another kind of credential, and the check also gives the
  // types needed below.
  if (!(created instanceof PublicKeyCredential && created.response instanceof AuthenticatorAttestationResponse)) {
    throw new Error("TarkelAccountSecurity: the platform created no passkey");
  }
  const { id, rawId, type, response, authenticatorAttachment } = created;
  // Array buffers would become empty objects in JSON, so they travel as base64url. The methods
  // called with `?.` may be missing in older browsers, and an empty value stands in for them.
  return {
    id,
    rawId: bufToB64url(rawId),
    type,
    response: {
      attestationObject: bufToB64url(response.attestationObject),
      clientDataJSON: bufToB64url(response.clientDataJSON),
      transports: response.getTransports?.() ?? [],
    },
    clientExtensionResults: created.getClientExtensionResults?.() ?? {},
    ...(authenticatorAttachment && { authenticatorAttachment }),
  };
}

/** It may have been asked for without a network. */
function forgetWish(): void {
  // The passkey is already linked by now, so a failure here is just a warning and does not undo
  // the success.
  warnOnFailure("[security] the wish for a passkey stays", async () =>
    (await loadSecurityOffline()).intent("passkey-create", true),
  );
}

export function createPasskeys(host: Host) {
  const { passkeyList, passkeyAddBtn } = findElements({ passkeyList: "element", passkeyAddBtn: "button" });
  const command = (failure: string, unanswered: string) =>
    createCommand(host, { keyField: false, failure, unanswered });
  const offering = command("Не удалось начать привязку", NOT_REGISTERED);
  const verifying = command("Не удалось привязать устройство", NOT_REGISTERED);
  const removing = command("Не удалось удалить", "Ошибка удаления");

  /** Null while the server takes no passkeys. */
  const passkeys = createRead<PasskeyItem[] | null>(host, {
    url: () => "/auth/passkey",
    // Just an explicit `false` means unavailable; a reply without the field is read as a list.
    parse: (reply) => (reply.available === false ? null : asRecords(reply.keys).map(parsePasskey)),
    paint(keys) {
      // Nothing has been read yet, and `onStatus` paints the loading or failure text instead.
      if (keys === undefined) return;
      const nothingYet = "Пока нет ни одного устройства. Добавь текущее — и в следующий раз войдёшь по отпечатку.";
      const notice = noticeHtml(keys ? nothingYet : "Вход по отпечатку временно недоступен на сервере.");
      // Null gives the notice that the server takes no passkeys, an empty array invites to add
      // one, and anything longer gives the cards.
      paint(passkeyList, keys?.length ? html`${keys.map(passkeyCard)}` : notice);
      // The button comes back when a later read finds the server taking passkeys again.
      passkeyAddBtn.hidden = keys === null;
    },
    failure: "Не удалось загрузить.",
    onStatus({ loading, failure }) {
      // A failure without a status gets a different text from one that has it.
      const problem = failure?.status ? "Не удалось загрузить." : "Ошибка загрузки.";
      // Loading is checked first, so a retry replaces the old failure at once.
      if (loading) paint(passkeyList, noticeHtml("Загрузка…"));
      else if (failure) paint(passkeyList, failureHtml(problem, "passkeys"));
    },
  });

  async function load(): Promise<void> {
    // On a device that cannot use passkeys the server is not asked at all, and the add button goes
    // away.
    if (deviceHasPasskeys()) return void (await passkeys.reload());
    paint(passkeyList, noticeHtml("Это устройство/браузер не поддерживает вход по отпечатку."));
    passkeyAddBtn.hidden = true;
  }

  async function register(): Promise<Outcome> {
    const offer = await offering.send({ path: "/auth/passkey/register/options", body: {} });
    // A refused offer is returned as it is, so the platform's prompt does not appear and `add`
    // reports the reason.
    if (offer.kind !== "accepted") return offer;
    const credential = await createCredential(asRecord(offer.reply.options));
    const label = navigator.userAgent ? deviceLabel(navigator.userAgent) : "Устройство";
    // `flow` goes back unchanged, so the server can match this answer to the options it offered.
    return verifying.send({
      path: "/auth/passkey/register/verify",
      body: { flow: offer.reply.flow, credential, label },
    });
  }

  async function add(): Promise<void> {
    if (!deviceHasPasskeys()) return host.toast("Это устройство не поддерживает вход по отпечатку", "error");
    // The button stays disabled through both requests and the platform's prompt, so a second click
    // cannot start another registration. Anything thrown on the way, a cancelled prompt included,
    // becomes `undefined`.
    const outcome = await whileDisabled([passkeyAddBtn], register).catch(() => undefined);
    if (!outcome) return host.toast(NOT_REGISTERED, "error");
    // The wish is forgotten and the list read again only after success; otherwise `report` has
    // told the person and the wish remains.
    if (!report(host, outcome, "Устройство привязано. Теперь можно входить по отпечатку.")) return;
    forgetWish();
    await load();
  }

  async function remove(id: string): Promise<void> {
    // The label comes from the list last read; an unknown id or an empty label falls back to a
    // general word.
    const label = passkeys.data?.find((key) => key.credential_id === id)?.label || "Устройство";
    const question = `Удалить это устройство? ${label}. Войти по отпечатку с него больше не получится.`;
    if (!(await host.confirm(question, { okLabel: "Удалить", danger: true }))) return;
    // Encoding keeps the id a single path segment, whatever characters it has.
    const path = `/auth/passkey/${encodeURIComponent(id)}`;
    // After a failure the list is not reloaded, so the card stays and the removal can be tried
    // again.
    if (report(host, await removing.send({ method: "DELETE", path }), "Устройство удалено")) await load();
  }

  passkeyAddBtn.addEventListener("click", add);
  return { load, remove };
}
