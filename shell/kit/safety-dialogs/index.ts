/*
 * Gathers the dialogs and the skeleton markup in one frozen object and publishes a `bind` that
 * hands it out. There is one bridge for the whole module, and each bind replaces it.
 */
import type { Bridge } from "../../../contracts/bridge";
import type { DangerOptions } from "../../../contracts/dialogs";
import { publish } from "../../../lib/publish";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { askConfirm, bindConfirmDialog } from "./confirm";
import { askForReason } from "./danger";
import { askPrompt } from "./prompt";

type DialogsBridge = Bridge<"showToast">;

let bridge: DialogsBridge | undefined;

const operations = Object.freeze({
  skeletonHtml,
  askConfirm,
  bindConfirmDialog,
  askPrompt,
  askDangerAction: (options: DangerOptions = {}) =>
    askForReason(options, (message) => bridge?.showToast(message, "error")),
});

function bind(next?: DialogsBridge): typeof operations {
  bridge = next;
  return operations;
}

export const safetyDialogs = publish("TarkelSafetyDialogs", { bind });

/**
 * `var` makes the name a typed property of globalThis, which let or const would not.
 */
declare global {
  var TarkelSafetyDialogs: typeof safetyDialogs | undefined;
}
