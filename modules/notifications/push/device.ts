// One installation of the Android app, as it names itself at its launch. The server then sends that installation one push,
// however often its browser's subscription changes.
import type { PushDeviceRecord } from "../../../contracts/notifications";
import { isApkApp, isPackagedApp } from "../../../lib/installed-app";
import { asRecord, asText } from "../../../lib/parse";
import { HOSTS } from "../../../lib/settings";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

const DEVICE_KEY = "tk:push:device:v1";
const FIRST_VERSION_WITH_DEVICE = 36;
const OWN_ORIGINS: readonly string[] = [HOSTS.primaryOrigin, `https://${HOSTS.gatewayHost}`];
const PREVIEW_KEYS = ["as", "asEmployee", "testEmployeeId"];

function deviceOf(id: string, epoch: unknown): PushDeviceRecord | undefined {
  const isSound = /^[0-9a-f]{32}$/.test(id) && Number.isSafeInteger(epoch) && Number(epoch) > 0;
  return isSound ? { protocol: 1, id, epoch: Number(epoch) } : undefined;
}

function readDevice(value: unknown): PushDeviceRecord | undefined {
  const { protocol, id, epoch } = asRecord(value);
  return protocol === 1 ? deviceOf(asText(id), epoch) : undefined;
}

function readCount(text: string): number {
  return /^[1-9]\d{0,15}$/.test(text) ? Number(text) : 0;
}

/** What the launch says counts only when it is whole, and not older than what is known of the same installation. */
export function launchedDevice(query: URLSearchParams, known?: PushDeviceRecord): PushDeviceRecord | undefined {
  const [id = "", epoch = "", version = "", source = ""] = ["tkPushDevice", "tkPushEpoch", "appv", "source"].map(
    (name) => {
      const values = query.getAll(name);
      return values.length === 1 ? values[0] : "";
    },
  );
  const device = deviceOf(id, readCount(epoch));
  const appVersion = readCount(version);
  const isFromApp = Number.isSafeInteger(appVersion) && appVersion >= FIRST_VERSION_WITH_DEVICE;
  if (!device || !isFromApp || !["android", "pwa"].includes(source)) return undefined;
  return known?.id === device.id && device.epoch < known.epoch ? undefined : device;
}

/** Takes the device out of the address, where it would travel along with every copied link. */
export function takePushDevice(origins = OWN_ORIGINS): PushDeviceRecord | undefined {
  if (isPackagedApp() || !isApkApp() || !origins.includes(location.origin)) return undefined;
  const address = new URL(location.href);
  const query = new URLSearchParams(address.search);
  if (query.has("tkPushDevice") || query.has("tkPushEpoch")) {
    for (const name of ["tkPushDevice", "tkPushEpoch"]) address.searchParams.delete(name);
    history.replaceState(history.state, "", address);
  }
  if (PREVIEW_KEYS.some((name) => query.has(name))) return undefined;
  const known = readDevice(readStoredJson(DEVICE_KEY));
  const launched = launchedDevice(query, known);
  if (launched) writeStoredJson(DEVICE_KEY, launched);
  return launched ?? known;
}
