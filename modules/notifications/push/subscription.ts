// This device's pushes: one subscription of the browser, which the server knows under the sign-in that posted it last.
import type { Host } from "../../../contracts/host";
import type { PushDeviceRecord } from "../../../contracts/notifications";
import { profileKey } from "../../../lib/domain/profile-key";
import { installedAppv } from "../../../lib/installed-app";
import { accepted, readJson, sendJson } from "../../../lib/net/api";
import { bufToB64url } from "../../../lib/net/base64url";
import { currentSubscription, readyWorker, subscribeBrowser, unsubscribeBrowser } from "../../../lib/net/browser-push";
import { asText } from "../../../lib/parse";
import { readStored, writeStored } from "../../../lib/storage";
import { takePushDevice } from "./device";

const OPT_OUT = "tk:push:optout";
const BOUND_KEY = "tk:push:vapid-key";
const BOUND_APP = "tk:push:appv";
/** Nobody waits for the registration at the start, and a first installation on a slow line takes minutes. */
const QUIET_PATIENCE_MS = 600_000;
const PATIENCE_MS = 20_000;

const isOptedOut = () => readStored(OPT_OUT) === "1";
const comparable = (key: string) => key.trim().replace(/=+$/, "");

export type PushDevice = ReturnType<typeof createPushDevice>;

/** `changed` hears of every end of a registration. */
export function createPushDevice({ state, transport }: Host, changed: () => void) {
  let serverKey = "";
  let taken: { device?: PushDeviceRecord } | undefined;

  function identity(): PushDeviceRecord | undefined {
    taken ??= { device: takePushDevice() };
    return taken.device;
  }

  function post(path: "subscribe" | "unsubscribe", body: object) {
    return sendJson(transport, "POST", `/api/push/${path}`, body);
  }

  async function end(subscription: PushSubscription | null, device?: PushDeviceRecord): Promise<void> {
    const endpoint = subscription?.endpoint ?? "";
    if (endpoint || device) await post("unsubscribe", { endpoint, ...(device && { device }) }).catch(() => undefined);
    await unsubscribeBrowser(subscription);
  }

  /** A subscription shows nothing any more once the server has another key or the app was installed anew. */
  function isOutdated({ options }: PushSubscription): boolean {
    const own = options?.applicationServerKey;
    const bound = (own && bufToB64url(own)) || readStored(BOUND_KEY);
    const version = installedAppv();
    return bound !== serverKey || (version > 0 && readStored(BOUND_APP) !== String(version));
  }

  async function subscription(patienceMs: number): Promise<PushSubscription> {
    const registration = await readyWorker(patienceMs);
    const present = await registration.pushManager.getSubscription();
    if (present && !isOutdated(present)) return present;
    if (present) await end(present);
    writeStored(BOUND_KEY, null);
    const made = await subscribeBrowser(registration, serverKey);
    if (installedAppv()) writeStored(BOUND_APP, String(installedAppv()));
    return made;
  }

  /** False where this device is to have none. Also posted when nothing has changed: the server may have lost it. */
  async function register({ isWish = false } = {}): Promise<boolean> {
    if (!serverKey || Notification.permission !== "granted" || isOptedOut()) return false;
    const device = identity();
    const person = profileKey(state.profile);
    function demandSamePerson(): void {
      if (state.bootHalted || profileKey(state.profile) !== person) throw new Error("Аккаунт изменился");
    }
    try {
      const own = await subscription(isWish ? PATIENCE_MS : QUIET_PATIENCE_MS);
      demandSamePerson();
      if (!isOptedOut()) {
        const wish = device && { device, activate: isWish };
        const answer = await post("subscribe", { subscription: own.toJSON(), ...wish });
        const reply = accepted(answer, "Сервер не принял push-подписку");
        demandSamePerson();
        if (device && reply.deviceEnabled === false) {
          // The browser's subscription stays: the chat uses it too.
          writeStored(OPT_OUT, "1");
          return false;
        }
        writeStored(BOUND_KEY, serverKey);
      }
      // The person has switched it off in the meantime.
      if (isOptedOut()) await end(own);
      return !isOptedOut();
    } finally {
      changed();
    }
  }

  return {
    register,
    isOptedOut,
    isAvailable: () => serverKey !== "",
    async askServer(): Promise<void> {
      const { reply } = await readJson(transport, "/api/push/vapid-key", {});
      if (reply.available === true) serverKey = comparable(asText(reply.publicKey));
    },
    /** The browser's subscription alone brings nothing: the server must have taken it, and the chat may have made it. */
    async isSubscribed(): Promise<boolean> {
      return readStored(BOUND_KEY) === serverKey && (await currentSubscription()) !== null;
    },
    async switchOn(): Promise<void> {
      writeStored(OPT_OUT, null);
      if (!(await register({ isWish: true }))) throw new Error("Не удалось создать push-подписку");
    },
    async switchOff(): Promise<void> {
      // First of all: from now on no registration brings the pushes back.
      writeStored(OPT_OUT, "1");
      await end(await currentSubscription(), identity());
    },
  };
}
