/*
 * Reveals the passkey button where the browser and the host can use it, and signs in at a tap. The
 * server's options go to the browser, the signed answer goes back for verification, and the page
 * then leaves for the address that the server names. A failed request shows its own message, any
 * other failure the general one about a cancelled sign-in.
 */
import { whileDisabled } from "../../lib/dom/dom";
import { addsAccount, othersHaveStopped, stopOtherTabs } from "../../lib/net/account-change";
import { USUAL_LIMIT_MS } from "../../lib/net/api";
import { b64urlToBuf, bufToB64url } from "../../lib/net/base64url";
import { hostTakesPasskeys } from "../../lib/net/passkey-host";
import { withinLimit } from "../../lib/net/request";
import { asRecord, asText } from "../../lib/parse";

/** Its message is for the person. */
class Refusal extends Error {}

/**
 * A timeout, a lost network and an answer that is not JSON all end as an empty record, which lacks
 * ok and so throws the general message. The HTTP status is not looked at.
 */
async function post(step: string, body: object): Promise<Record<string, unknown>> {
  const init = { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
  const reply = await withinLimit(USUAL_LIMIT_MS, undefined, async (signal) => {
    const response = await fetch(`/auth/passkey/login/${step}`, { ...init, signal });
    return asRecord(await response.json());
  }).catch(() => asRecord(undefined));
  if (reply.ok !== true)
    throw new Refusal(asText(reply.error) || "Нет связи с сервером. Проверь подключение и повтори");
  return reply;
}

async function signIn(): Promise<void> {
  const { flow, options } = await post("options", {});
  // The challenge travels as base64url text, but the browser takes only bytes.
  const publicKey = { ...asRecord(options), challenge: b64urlToBuf(asText(asRecord(options).challenge)) };
  const found = await navigator.credentials.get({ publicKey });
  if (!(found instanceof PublicKeyCredential && found.response instanceof AuthenticatorAssertionResponse)) {
    throw new Error("sign-in: the platform gave no passkey");
  }
  const response = {
    clientDataJSON: bufToB64url(found.response.clientDataJSON),
    authenticatorData: bufToB64url(found.response.authenticatorData),
    signature: bufToB64url(found.response.signature),
  };
  // Only now, with the passkey in hand: a cancelled prompt leaves the other tabs alone. The
  // session may change at verify, so that request waits for them.
  stopOtherTabs();
  await othersHaveStopped();
  const { next } = await post("verify", { flow, credential: { id: found.id, response }, add: addsAccount() });
  // Also a tab that was opened meanwhile.
  stopOtherTabs();
  location.replace(asText(next));
}

addEventListener("DOMContentLoaded", () => {
  const button = document.getElementById("passkeySignIn");
  const message = document.querySelector(".sign-in-message");
  if (!button || !message || !("PublicKeyCredential" in window) || !hostTakesPasskeys(location.hostname)) return;
  button.hidden = false;
  button.addEventListener("click", () => {
    message.textContent = "";
    whileDisabled([button], signIn).catch((error) => {
      message.textContent = error instanceof Refusal ? error.message : "Вход по отпечатку отменён или не подтверждён";
    });
  });
});
