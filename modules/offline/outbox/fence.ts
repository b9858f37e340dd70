import type { SignedInProfile } from "../../../contracts/profile";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { actorRefOf, principalOf } from "../../../lib/domain/identity";
import { cancelRetryTimer, host, PWA } from "./state";

export type Profile = SignedInProfile | null | undefined;

/** The acting profile: the live one, or in a cold start that of the adopted identity. */
export function pwaHiringProfile(): SignedInProfile | undefined {
  const { profile } = host().getState();
  return profile?.role ? profile : PWA.hiringOfflineIdentity?.profile;
}

/** Empty while a manager previews somebody's cabinet, so nothing can be kept or sent then. */
export function pwaActorRef(profile: Profile = pwaHiringProfile()): string {
  return profile && !host().getState().portalAs ? actorRefOf(profile) : "";
}

export function pwaChatSessionPrincipal(profile: Profile = pwaHiringProfile()): string {
  return profile && !PWA.paused && !host().getState().portalAs ? principalOf(profile) : "";
}

export function pwaAccessEpoch(): number {
  return PWA.identityEpoch;
}

export interface Fence {
  actor: string;
  /** Somebody was acting at the capture and still is, with the same access. */
  holds(): boolean;
}

/** Captured before an operation's first wait and asked after every one. */
export function pwaFence(actor = pwaActorRef(), epoch = pwaAccessEpoch()): Fence {
  return { actor, holds: () => actor !== "" && !PWA.paused && epoch === pwaAccessEpoch() && actor === pwaActorRef() };
}

function closeColdWorkspaces(): void {
  const find = (id: string) => document.getElementById(id);
  find("offlineSummaryNoteDialog")?.remove();
  find("offlineHiringEditDialog")?.remove();
  const reminders = find("reminderOfflineWorkspace");
  if (reminders) {
    paint(reminders, html`<p>Личные записи сохранены. Войдите в тот же аккаунт с интернетом для продолжения</p>`);
  }
  const workspace = find("hiringOfflineWorkspace") ?? find("shiftOfflineWorkspace");
  if (!workspace) return;
  paint(
    workspace,
    html`<p>Локальные записи сохранены. Войдите в тот же аккаунт с интернетом для продолжения</p>
      <button type="button" class="btn">Повторить вход</button>`,
  );
  workspace.querySelector("button")?.addEventListener("click", () => location.reload());
}

/** The identity can no longer be trusted. Nothing is deleted: it all waits for the same person's next page. */
export function pwaPause(): void {
  PWA.paused = true;
  PWA.identityEpoch += 1;
  PWA.hiringOfflineIdentity = null;
  dispatchEvent(new Event("tarkel:offline-access-paused"));
  closeColdWorkspaces();
  PWA._writeController?.abort();
  cancelRetryTimer();
}
