// Every read and write of a learner. While a manager looks at somebody's cabinet, they ask as that person.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { globals } from "../../../lib/globals";
import { type Answer, accepted, exchange, sendJson } from "../../../lib/net/api";
import { asRecord, withTextIds } from "../../../lib/parse";

const OTHER_PERSON = "Аккаунт или город изменился";

/** Changes with the account, its city, and the employee whose cabinet is looked at. */
export function learnerKey(): string {
  const { profile, portalAs } = globals.state;
  return JSON.stringify([profile?.accountId, profile?.id, profile?.employee_id, profile?.city, portalAs]);
}

/** Also false once the person's rights have changed. */
export function captureLearner(): StillCurrent {
  const accessEpoch = () => globalThis.TarkelPWA?.offlineEpoch();
  const [key, epoch] = [learnerKey(), accessEpoch()];
  return () => learnerKey() === key && accessEpoch() === epoch;
}

function isNetworkFailure(error: unknown): boolean {
  return error instanceof TypeError || asRecord(error)._net === true;
}

export interface Transport {
  /** With `fresh` only the server's own answer will do, never a saved copy. Rejects with the text for the person. */
  get<Data extends { ok: true }>(path: string, options?: { fresh?: boolean }): Promise<Data>;
  /** For what the server must judge at once. Nothing is queued. */
  post<Data extends { ok: true }>(path: string, body: object): Promise<Data>;
}

export function createTransport(host: Pick<Host, "transport">): Transport {
  let remembering: Promise<unknown> | undefined;

  /** Keeps drafts and lessons usable without a network for another day. A device that cannot do so still learns. */
  function rememberLearner(): Promise<unknown> {
    remembering ??= Promise.resolve(globalThis.TarkelPWA?.rememberActor(captureLearner()))
      .catch((error) => console.warn("[academy] the device does not remember the person", error))
      .finally(() => {
        remembering = undefined;
      });
    return remembering;
  }

  /** The request chain answers most saved reads itself; this finds the others. */
  async function savedReply(url: string): Promise<Reply | undefined> {
    if (globals.state.portalAs || new URL(url, location.href).searchParams.has("as")) return undefined;
    const entry = await globalThis.TarkelOfflineReads?.getSavedEntry(url);
    const data = asRecord(entry?.data);
    return entry && data.ok === true && Number.isFinite(entry.savedAt)
      ? { ...data, offlineSavedAt: entry.savedAt }
      : undefined;
  }

  async function readReply(url: string, fresh: boolean, isSame: StillCurrent): Promise<Reply> {
    let answer: Answer;
    try {
      answer = await exchange(host.transport, url, { cache: "no-store" });
    } catch (error) {
      const saved = !fresh && isNetworkFailure(error) && (await savedReply(url));
      if (!isSame()) throw new Error(OTHER_PERSON, { cause: error });
      if (saved) return saved;
      throw error;
    }
    const { response, reply } = answer;
    if (!response.ok || response.redirected) throw new Error(`Не удалось загрузить академию: ${response.status}`);
    if (!isSame()) throw new Error(OTHER_PERSON);
    return accepted(answer, "Не удалось загрузить") && reply;
  }

  return {
    async get<Data>(path: string, { fresh = false } = {}) {
      const isSame = captureLearner();
      const reply = await readReply(globals.withPortalAs(path), fresh, isSame);
      const isSaved = reply.offlineSavedAt !== undefined;
      if (fresh && isSaved) throw new Error("Нужно свежее содержимое теста с сервера");
      const { profile, portalAs } = globals.state;
      if (profile?.role === "employee" && !portalAs && !isSaved) await rememberLearner();
      if (!isSame()) throw new Error(OTHER_PERSON);
      if (reply.lesson) globalThis.TarkelAcademyMediaOffline?.observeLesson(reply.lesson);
      return withTextIds(reply) as Data;
    },

    async post<Data>(path: string, body: object) {
      if (!navigator.onLine) {
        throw new Error("Подключитесь к интернету. Проверка и начисление XP выполняются сервером");
      }
      return accepted(await sendJson(host.transport, "POST", globals.withPortalAs(path), body), "Ошибка") as Data;
    },
  };
}
