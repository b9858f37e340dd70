// For tests: the whole server behind a function that behaves like `fetch`, in Node and in the browser alike.
import type { Reply } from "../contracts/reply";
import { ConnectionCut } from "./testing/faults";
import { createTestServer, type TestServer, type TestServerOptions } from "./testing/test-server";

export { TEST_DATE, TEST_NOW } from "./testing/test-server";

const ORIGIN = "http://localhost";

export type Fetch = (input: RequestInfo | URL, init?: RequestInit) => Promise<Response>;

export interface ApiReply<Body> {
  status: number;
  body: Body;
}

export interface ApiClient {
  get<Body = Reply>(path: string): Promise<ApiReply<Body>>;
  post<Body = Reply>(path: string, body?: object): Promise<ApiReply<Body>>;
  send<Body = Reply>(method: string, path: string, body?: object): Promise<ApiReply<Body>>;
}

/** One signed-in device. As over a network, an abort ends the waiting and not the server's work. */
function connectTo(server: TestServer, login: string): Fetch {
  const caller = { address: "127.0.0.1", cookieJar: { token: server.signIn(login) } };
  return async (input, init) => {
    const request = new Request(input instanceof Request ? input : new URL(input, ORIGIN), init);
    const { signal } = request;
    signal.throwIfAborted();
    return new Promise((resolve, reject) => {
      signal.addEventListener("abort", () => reject(request.signal.reason), { once: true });
      server
        .fetch(request, caller)
        .then(resolve, (error) => reject(error instanceof ConnectionCut ? new TypeError("Failed to fetch") : error));
    });
  };
}

function apiClient(fetch: Fetch): ApiClient {
  const send: ApiClient["send"] = async (method, path, body) => {
    const headers = { "Content-Type": "application/json" };
    const response = await fetch(path, { method, headers, body: body && JSON.stringify(body) });
    return { status: response.status, body: await response.json() };
  };
  return { send, get: (path) => send("GET", path), post: (path, body = {}) => send("POST", path, body) };
}

export function startInProcess(options?: TestServerOptions) {
  const server = createTestServer(options);
  return {
    ...server,
    connect: (login: string) => connectTo(server, login),
    /** JSON calls as this person, on a device of their own. */
    api: (login: string) => apiClient(connectTo(server, login)),
  };
}

export type InProcessServer = ReturnType<typeof startInProcess>;
