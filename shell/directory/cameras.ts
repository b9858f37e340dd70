/*
 * Offers camera names as suggestions, merged from the built-in models, those remembered in storage
 * and those in the open rows. `rememberCamera` adds a new name to the storage and repaints the
 * list.
 */
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { normalizeCamera } from "../../lib/domain/cameras";
import { once } from "../../lib/once";
import { distinctBy } from "../../lib/screen/roster-options";
import { STORAGE_PREFIX } from "../../lib/settings";
import { readStoredJson, writeStoredJson } from "../../lib/storage";
import { elements, state } from "../state";

const STORAGE_KEY = `${STORAGE_PREFIX}:camera-options`;

const DEFAULT_CAMERAS = [
  ...["A58", "A57", "A6000", "A65", "A3000", "A77", "A7"].map((model) => `Sony ${model}`),
  ...["1100D", "500D", "550D", "650D", "700D", "7D", "250D"].map((model) => `Canon ${model}`),
  "Nikon D5100",
  "Fujifilm XT-5",
];

/** «Canon 7D» stands before «Canon 250D». */
const cameraOrder = once(() => new Intl.Collator("ru", { numeric: true, sensitivity: "base" }));

/**
 * Anything stored that is not an array counts as nothing remembered.
 */
function rememberedCameras(): string[] {
  const stored = readStoredJson(STORAGE_KEY);
  return Array.isArray(stored) ? stored.map(normalizeCamera).filter(Boolean) : [];
}

export function cameraOptions(): string[] {
  const inUse = state.rows.map((row) => row.camera);
  // Normalised before duplicates are dropped, so spellings that differ only in what
  // `normalizeCamera` evens out give one option.
  const cameras = [...DEFAULT_CAMERAS, ...rememberedCameras(), ...inUse].map(normalizeCamera);
  return distinctBy(cameras, (camera) => camera).sort(cameraOrder().compare);
}

export function renderCameraOptions(): void {
  const options = cameraOptions().map((camera) => html`<option value="${camera}"></option>`);
  paint(elements.cameraOptionsList, html`${options}`);
}

export function rememberCamera(value: unknown): void {
  const camera = normalizeCamera(value);
  if (!camera) return;
  // Compared by the collator, which ignores case: after "Canon 60D" is stored, "canon 60d" adds
  // nothing and the first spelling stays.
  const remembered = rememberedCameras();
  // A full storage costs one suggestion; the camera itself is saved with its shift.
  if ([...DEFAULT_CAMERAS, ...remembered].every((known) => cameraOrder().compare(known, camera) !== 0))
    writeStoredJson(STORAGE_KEY, [...remembered, camera]);
  renderCameraOptions();
}
