import type { PasskeyItem } from "../../../contracts/account-security";
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { deviceLabel } from "../../../lib/domain/device-label";
import { b64urlToBuf, bufToB64url } from "../../../lib/net/base64url";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { type Command, createCommand } from "../../../lib/screen/command";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { createRead, type Read } from "../../../lib/screen/read";
import { app } from "./bridge";
import { failureHtml, noticeHtml, passkeyCard } from "./markup";

/** Null while the server takes no passkeys. */
let passkeys: Read<PasskeyItem[] | null>;
let commands: Record<"offer" | "verify" | "remove", Command>;

const NOT_REGISTERED = "Привязка отменена или не подтверждена";

function deviceHasPasskeys(): boolean {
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

const listElement = () => document.getElementById("passkeyList");

function offerAdding(mayAdd: boolean): void {
  document.getElementById("passkeyAddBtn")?.toggleAttribute("hidden", !mayAdd);
}

function showPasskeys(keys: PasskeyItem[] | null): void {
  const nothingYet = "Пока нет ни одного устройства. Добавь текущее — и в следующий раз войдёшь по отпечатку.";
  const notice = noticeHtml(keys ? nothingYet : "Вход по отпечатку временно недоступен на сервере.");
  paint(listElement(), keys?.length ? html`${keys.map(passkeyCard)}` : notice);
  offerAdding(keys !== null);
}

export function bindPasskeys(host: Host): void {
  const command = (failure: string, unanswered: string) =>
    createCommand(host, { keyField: false, failure, unanswered });
  commands = {
    offer: command("Не удалось начать привязку", NOT_REGISTERED),
    verify: command("Не удалось привязать устройство", NOT_REGISTERED),
    remove: command("Не удалось удалить", "Ошибка удаления"),
  };
  passkeys = createRead(host, {
    url: () => "/auth/passkey",
    parse: (reply) => (reply.available === false ? null : asRecords(reply.keys).map(parsePasskey)),
    paint: (keys) => keys !== undefined && showPasskeys(keys),
    failure: "Не удалось загрузить.",
    onStatus({ loading, failure }) {
      const problem = failure?.status ? "Не удалось загрузить." : "Ошибка загрузки.";
      if (loading) paint(listElement(), noticeHtml("Загрузка…"));
      else if (failure) paint(listElement(), failureHtml(problem, "passkeys"));
    },
  });
}

export async function loadPasskeys(): Promise<void> {
  if (deviceHasPasskeys()) return void (await passkeys.reload());
  paint(listElement(), noticeHtml("Это устройство/браузер не поддерживает вход по отпечатку."));
  offerAdding(false);
}

/** Only the byte members change. The platform judges the rest, and refuses malformed options by throwing. */
function creationOptions(options: Record<string, unknown>): PublicKeyCredentialCreationOptions {
  const withByteId = (record: Record<string, unknown>) => ({ ...record, id: b64urlToBuf(asText(record.id)) });
  const converted: object = {
    ...options,
    challenge: b64urlToBuf(asText(options.challenge)),
    user: withByteId(asRecord(options.user)),
    ...(Array.isArray(options.excludeCredentials) && {
      excludeCredentials: asRecords(options.excludeCredentials).map(withByteId),
    }),
  };
  return converted as PublicKeyCredentialCreationOptions;
}

async function createCredential(options: Record<string, unknown>): Promise<object> {
  const created = await navigator.credentials.create({ publicKey: creationOptions(options) });
  if (!(created instanceof PublicKeyCredential && created.response instanceof AuthenticatorAttestationResponse)) {
    throw new Error("TarkelAccountSecurity: the platform created no passkey");
  }
  const { id, rawId, type, response, authenticatorAttachment } = created;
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

async function register(): Promise<Outcome> {
  const offer = await commands.offer.send({ path: "/auth/passkey/register/options", body: {} });
  if (offer.kind !== "accepted") return offer;
  const credential = await createCredential(asRecord(offer.reply.options));
  const label = navigator.userAgent ? deviceLabel(navigator.userAgent) : "Устройство";
  const body = { flow: offer.reply.flow, credential, label };
  return commands.verify.send({ path: "/auth/passkey/register/verify", body });
}

/** It may have been asked for without a network. */
function forgetWish(): void {
  warnOnFailure("[security] the wish for a passkey stays", async () =>
    (await loadSecurityOffline()).intent("passkey-create", true),
  );
}

export async function addPasskey(): Promise<void> {
  const { host } = app();
  if (!deviceHasPasskeys()) return host.toast("Это устройство не поддерживает вход по отпечатку", "error");
  const outcome = await whileDisabled([document.getElementById("passkeyAddBtn")], register).catch(() => undefined);
  if (!outcome) return host.toast(NOT_REGISTERED, "error");
  if (!report(host, outcome, "Устройство привязано. Теперь можно входить по отпечатку.")) return;
  forgetWish();
  await loadPasskeys();
}

export async function deletePasskey(credentialId: string): Promise<void> {
  const { host } = app();
  const question = "Удалить это устройство? Войти по отпечатку с него больше не получится.";
  if (!credentialId || !(await host.confirm(question, { okLabel: "Удалить", danger: true }))) return;
  const path = `/auth/passkey/${encodeURIComponent(credentialId)}`;
  if (report(host, await commands.remove.send({ method: "DELETE", path }), "Устройство удалено")) await loadPasskeys();
}
