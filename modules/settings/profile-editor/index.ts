/*
 * Builds the personal form and the two sign-in forms once, then hands back one function that
 * refreshes them, the route card and the offline ground at every opening.
 */
import type { Host } from "../../../contracts/host";
import { keepProfileGround } from "../offline-ground";
import { createPersonalForm } from "./personal-form";
import { renderRouteCard } from "./route-card";
import { createSignInForms } from "./sign-in-forms";

/** Answers what the tab «Профиль» does at each opening. */
export function createProfileEditor(host: Host): () => void {
  const personal = createPersonalForm(host);
  const showLogin = createSignInForms(host);
  return () => {
    personal.show();
    showLogin();
    renderRouteCard();
    keepProfileGround(host);
  };
}
