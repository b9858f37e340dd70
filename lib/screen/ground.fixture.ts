import { onTestFinished, vi } from "vitest";
import type { Host } from "../../contracts/host";
import type { AppState } from "../../contracts/state";
import { decodeReply } from "../net/api";

export interface HeldRequest {
  url: string;
  init: RequestInit;
  body: Record<string, unknown>;
  answer(reply: object | string, status?: number): void;
  drop(): void;
}

/** A host whose requests wait until the test answers them, in whatever order it likes. */
export function heldHost() {
  const life = new AbortController();
  onTestFinished(() => life.abort());
  const requests: HeldRequest[] = [];
  let view = 0;

  function request(input: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
    return new Promise((resolve, reject) => {
      // An abort rejects with the signal's own reason, as fetch does. A later `answer` then
      // changes nothing, since a promise settles once.
      init.signal?.addEventListener("abort", () => reject(init.signal?.reason));
      requests.push({
        url: String(input),
        init,
        body: init.body instanceof FormData ? Object.fromEntries(init.body) : JSON.parse(String(init.body ?? "{}")),
        answer: (reply, status = 200) =>
          resolve(typeof reply === "string" ? new Response(reply, { status }) : Response.json(reply, { status })),
        drop: () => reject(new TypeError("Нет сети — проверь подключение и повтори")),
      });
    });
  }

  const state: Pick<AppState, "profile" | "bootHalted"> = {
    profile: { role: "manager", id: 7 },
    bootHalted: false,
  };
  const host = {
    state,
    signal: life.signal,
    transport: {
      request,
      readJsonSafe: async (response: Response) => decodeReply(await response.text(), response.status),
    },
    toast: vi.fn<Host["toast"]>(),
    confirm: vi.fn<Host["confirm"]>(async () => false),
    // A check taken at view 0 compares 0 with 1 after one `changeView`, and stays false from then
    // on.
    capture() {
      const captured = view;
      return () => captured === view;
    },
  };

  /** The next request that the test has not seen yet. */
  const next = () => vi.waitUntil(() => requests.shift(), { interval: 5, timeout: 20_000 });
  return { host, requests, next, changeView: () => view++, leave: () => life.abort() };
}

export function mountForTest(markup: string): HTMLElement {
  const root = document.body.appendChild(Object.assign(document.createElement("div"), { innerHTML: markup }));
  onTestFinished(() => root.remove());
  return root;
}
