import type { PasskeyItem } from "../../../contracts/account-security";
import type { Html } from "../../../contracts/html";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { b64urlToBuf, bufToB64url } from "../../../lib/net/base64url";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { app, ask } from "./bridge";
import { deviceLabel } from "./labels";
import { failureHtml, noticeHtml, passkeyCard } from "./markup";

let newestRead = 0;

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

/** `mayAdd` stays unknown after a failed read. */
async function readPasskeys(): Promise<{ list: Html; mayAdd?: boolean }> {
  if (!deviceHasPasskeys()) {
    return { list: noticeHtml("Это устройство/браузер не поддерживает вход по отпечатку."), mayAdd: false };
  }
  const answer = await ask("GET", "/auth/passkey").catch(() => undefined);
  if (!answer) return { list: failureHtml("Ошибка загрузки.", "passkeys") };
  const { response, reply } = answer;
  if (!response.ok || reply.ok !== true) return { list: failureHtml("Не удалось загрузить.", "passkeys") };
  if (reply.available === false) {
    return { list: noticeHtml("Вход по отпечатку временно недоступен на сервере."), mayAdd: false };
  }
  const cards = asRecords(reply.keys).map(parsePasskey).map(passkeyCard);
  const nothingYet = "Пока нет ни одного устройства. Добавь текущее — и в следующий раз войдёшь по отпечатку.";
  return { list: cards.length ? html`${cards}` : noticeHtml(nothingYet), mayAdd: true };
}

export async function loadPasskeys(): Promise<void> {
  const host = document.getElementById("passkeyList");
  if (!host) return;
  const ticket = ++newestRead;
  paint(host, noticeHtml("Загрузка…"));
  const { list, mayAdd } = await readPasskeys();
  if (ticket !== newestRead) return;
  paint(host, list);
  if (mayAdd !== undefined) document.getElementById("passkeyAddBtn")?.toggleAttribute("hidden", !mayAdd);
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

/** Answers the refusal, or nothing when the device is registered. */
async function register(): Promise<string | undefined> {
  const { response, reply: offer } = await ask("POST", "/auth/passkey/register/options", {});
  if (!response.ok || offer.ok !== true) return offer.error || "Не удалось начать привязку";
  const credential = await createCredential(asRecord(offer.options));
  const label = navigator.userAgent ? deviceLabel(navigator.userAgent) : "Устройство";
  const { reply } = await ask("POST", "/auth/passkey/register/verify", { flow: offer.flow, credential, label });
  return reply.ok === true ? undefined : reply.error || "Не удалось привязать устройство";
}

export async function addPasskey(): Promise<void> {
  const { showToast } = app();
  if (!deviceHasPasskeys()) return showToast("Это устройство не поддерживает вход по отпечатку", "error");
  const button = document.getElementById("passkeyAddBtn");
  const refusal = await whileDisabled([button], register).catch(() => "Привязка отменена или не подтверждена");
  if (refusal) return showToast(refusal, "error");
  showToast("Устройство привязано. Теперь можно входить по отпечатку.", "success");
  await loadPasskeys();
}

export async function deletePasskey(credentialId: string): Promise<void> {
  const { askConfirm, showToast } = app();
  const question = "Удалить это устройство? Войти по отпечатку с него больше не получится.";
  if (!credentialId || !(await askConfirm(question, { okLabel: "Удалить", danger: true }))) return;
  const answer = await ask("DELETE", `/auth/passkey/${encodeURIComponent(credentialId)}`).catch(() => undefined);
  if (!answer) return showToast("Ошибка удаления", "error");
  if (answer.reply.ok !== true) return showToast(answer.reply.error || "Не удалось удалить", "error");
  showToast("Устройство удалено", "success");
  await loadPasskeys();
}
