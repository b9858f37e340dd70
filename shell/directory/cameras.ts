import { once } from "../../lib/once";
import { parseJson } from "../../lib/parse";
import { distinctBy } from "../../lib/screen/roster-options";
import type { DirectoryBridge } from "./bridge";

/** «Canon 7D» stands before «Canon 250D». */
const cameraOrder = once(() => new Intl.Collator("ru", { numeric: true, sensitivity: "base" }));

export function normalizeCamera(value: unknown): string {
  return String(value ?? "")
    .trim()
    .replace(/\s+/g, " ");
}

function rememberedCameras(bridge: DirectoryBridge): string[] {
  try {
    const stored = parseJson(bridge.storage.getItem(bridge.getCameraStorageKey()));
    return Array.isArray(stored) ? stored.map(normalizeCamera).filter(Boolean) : [];
  } catch {
    return [];
  }
}

export function cameraOptions(bridge: DirectoryBridge): string[] {
  const inUse = bridge.state.rows.map((row) => row.camera);
  const cameras = [...bridge.getDefaultCameras(), ...rememberedCameras(bridge), ...inUse].map(normalizeCamera);
  return distinctBy(cameras, (camera) => camera).sort(cameraOrder().compare);
}

export function rememberCamera(bridge: DirectoryBridge, value: unknown): void {
  const camera = normalizeCamera(value);
  if (!camera) return;
  const remembered = rememberedCameras(bridge);
  if ([...bridge.getDefaultCameras(), ...remembered].every((known) => cameraOrder().compare(known, camera) !== 0)) {
    try {
      bridge.storage.setItem(bridge.getCameraStorageKey(), JSON.stringify([...remembered, camera]));
    } catch {
      // A full storage costs one suggestion; the camera itself is saved with its shift.
    }
  }
  bridge.renderCameraOptions();
}
