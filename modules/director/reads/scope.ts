// What all of the board's reads share: the data, the test that a read is still wanted, and who is told of a change.
import type { DirectorSummary } from "../../../contracts/director";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import { liveSig } from "../../../lib/net/live-signature";
import { errorMessage } from "../../../lib/parse";
import { emptyData, normalizeDirView } from "./data";
import { type FetchOptions, fetchDirJson, isDenial } from "./fetch";

export type ReadsHost = Pick<Host, "state" | "transport" | "capture" | "toast"> & {
  city: Pick<Host["city"], "businessDate">;
};

/** What a panel can listen for, and what it is told. */
interface Topics {
  /** Everything. With `revalidate` false the paint follows a read, and must start none but an open drawer's. */
  board: [{ revalidate: boolean }];
  status: [];
  /** A month read brought a summary: whatever else is kept about the month is out of date. */
  month: [];
  partners: [];
  debts: [];
  transfers: [];
  audits: [];
  /** One of the earlier months has arrived. */
  history: [month: string];
  drawer: [date: string];
}

interface CaptureOptions {
  /** False: the test survives a newly admitted summary. */
  projection?: boolean;
  canContinue?: StillCurrent;
}

type Listeners = { [Topic in keyof Topics]: ((...told: Topics[Topic]) => unknown)[] };

export function createReadScope(host: ReadsHost) {
  const data = emptyData();
  /** Until the person has chosen anything, the running month and the first view. */
  const choice: { month: string; view?: string } = { month: "" };
  const listeners: Listeners = {
    board: [],
    status: [],
    month: [],
    partners: [],
    debts: [],
    transfers: [],
    audits: [],
    history: [],
    drawer: [],
  };
  let generation = 0;
  let paintedModel = "";

  const view = () => normalizeDirView(choice.view);

  function month(): string {
    choice.month ||= host.city.businessDate().slice(0, 7);
    return choice.month;
  }

  function tell<Topic extends keyof Topics>(topic: Topic, ...told: Topics[Topic]): void {
    for (const listener of listeners[topic]) {
      // A panel that fails must neither keep the others from painting nor pass for a failed read.
      try {
        listener(...told);
      } catch (error) {
        reportError(error);
      }
    }
  }

  function boardModel(): string {
    const { dirSummary, dirExpenses, dirConfig, dirMoney, dirAdRoi, _directorSupplementErrors } = data;
    const failure = [data.dirError, data._dirRefreshError, _directorSupplementErrors];
    return liveSig([view(), dirSummary, dirExpenses, dirConfig, dirMoney, dirAdRoi, failure]);
  }

  /** A quiet repaint is left out when the board already shows the same. */
  function repaint({ quiet = false, revalidate = false, always = !quiet }: Repaint = {}): void {
    const model = boardModel();
    if (!always && model === paintedModel) return;
    paintedModel = model;
    tell("board", { revalidate });
  }

  function captureDirectorRead({ projection = true, canContinue = () => true }: CaptureOptions = {}): StillCurrent {
    const selection = () => `${generation} ${month()} ${view()}`;
    const [selected, summary, isSameContext] = [selection(), data.dirSummary, host.capture()];
    return () =>
      isSameContext() && selection() === selected && (!projection || data.dirSummary === summary) && canContinue();
  }

  /**
   * Taken before a read. Given the read's error, it wipes the board if that is a withdrawn right, unless another person
   * or a newer summary is on screen by then.
   */
  function watchForDenial(): (error: unknown) => boolean {
    const [summary, isSameContext] = [data.dirSummary, host.capture()];
    return (error) => {
      if (!isDenial(error) || !isSameContext() || data.dirSummary !== summary) return false;
      const [text, revision] = [errorMessage(error), data._directorDataRevision + 1];
      Object.assign(data, emptyData(), { dirError: text, _dirRefreshError: text, _directorDataRevision: revision });
      generation += 1;
      tell("status");
      repaint();
      return true;
    };
  }

  return {
    host,
    data,
    choice,
    month,
    view,
    tell,
    repaint,
    captureDirectorRead,
    watchForDenial,
    /** The admitted summary, if it is of the month on display. */
    summary: (): DirectorSummary | null => (data.dirSummary?.month === month() ? data.dirSummary : null),
    get: (path: string, options?: FetchOptions) => fetchDirJson(host.transport, path, options),
    /** Ends every test that was captured before. */
    supersedeAll(): void {
      generation += 1;
    },
    on<Topic extends keyof Topics>(topic: Topic, listener: (...told: Topics[Topic]) => unknown): void {
      listeners[topic].push(listener);
    },
  };
}

interface Repaint {
  quiet?: boolean;
  revalidate?: boolean;
  /** Something outside the month's own figures has changed. */
  always?: boolean;
}

export type ReadScope = ReturnType<typeof createReadScope>;

/** At most one read per key: whoever asks while it runs and is still wanted gets its result. */
export function createJoiner<Result>() {
  const running = new Map<string, { isCurrent: StillCurrent; result: Promise<Result> }>();
  return (key: string, isCurrent: StillCurrent, read: () => Promise<Result>): Promise<Result> => {
    const known = running.get(key);
    if (known?.isCurrent()) return known.result;
    const entry = { isCurrent, result: read().finally(() => running.get(key) === entry && running.delete(key)) };
    running.set(key, entry);
    return entry.result;
  };
}
