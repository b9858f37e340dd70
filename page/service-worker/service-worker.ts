// Keeps the page of one build and the areas that this device has opened, so that it starts without a network and repeat visits ask only for the page.
// The server names its build in a header; kept files are never combined with a page of another build.
import { sleep, waitAtMost } from "../../lib/async";
import { versioned } from "../../lib/net/module-files";
import { openedFiles } from "../../lib/net/opened-files";
import {
  type BatchReply,
  FLUSH_OUTBOX,
  OUTBOX_SYNC_TAG,
  SHELL_CACHE_PREFIX,
  WARM_UP_BATCH,
  WARM_UP_BATCH_SIZE,
} from "../../lib/net/shell-cache";
import { asRecord, asText, isCount } from "../../lib/parse";
import { answerPushes } from "./pushes";

declare const __APP_SHELL__: {
  build: string;
  files: string[];
  onDemand: string[];
  /** Loaded on demand, yet kept with the page. */
  alwaysKept: string[];
  /** By an entry's own script, all the files that the entry needs. */
  companions: Record<string, string[]>;
  /** The files of every entry that is no manager's screen. */
  forCabinet: string[];
};

interface LifecycleEvent {
  waitUntil(work: Promise<unknown>): void;
}

interface InstallEvent extends LifecycleEvent {
  /** Older browsers ask this worker about every request. */
  addRoutes?(route: { condition: { urlPattern: { pathname: string } }; source: "network" }): Promise<void>;
}

interface Page {
  id: string;
  postMessage(message: unknown): void;
}

interface FetchEvent {
  request: Request;
  /** The page that asks, and the one that a navigation opens. Older browsers do not tell the latter. */
  clientId: string;
  resultingClientId?: string;
  respondWith(response: Promise<Response>): void;
}

declare const self: {
  addEventListener(type: "install", listener: (event: InstallEvent) => void): void;
  addEventListener(type: "activate", listener: (event: LifecycleEvent) => void): void;
  addEventListener(type: "fetch", listener: (event: FetchEvent) => void): void;
  addEventListener(type: "message", listener: (event: MessageEvent & LifecycleEvent) => void): void;
  addEventListener(type: "sync", listener: (event: LifecycleEvent & { tag: string }) => void): void;
  skipWaiting(): Promise<void>;
  clients: { claim(): Promise<void>; matchAll(options: object): Promise<Page[]> };
};

const { build, files, onDemand, alwaysKept, companions, forCabinet } = __APP_SHELL__;
const cacheName = SHELL_CACHE_PREFIX + build;
/**
 * It exists once a page of another build has been opened, and then lists the pages that came from this one. Until the
 * other is whole on this device, only this one starts without a network, and each page gets files of its own build.
 */
const ownPagesName = `${cacheName}-pages`;
let isOvertaken = caches.has(ownPagesName).catch(() => false);
const screenFiles = [...new Set(Object.values(companions).flat())];
const PAGE = "/";
/** The first screen is still loading when the page registers the worker. */
const HEAD_START_MS = 3000;
const PAGE_PATIENCE_MS = 4000;
/** Besides the failures: its files are just being replaced, or too many ask. */
const SICK = [404, 429];

/**
 * A plain file server names no build: the page's own markup says it then, and for a file the record that lies beside it.
 * Such a server also answers a file that it lacks with the page.
 */
async function buildOf(response: Response, path: string): Promise<string> {
  const named = response.headers.get("X-Tarkel-Build");
  const isMarkup = /html/.test(response.headers.get("Content-Type") ?? "");
  if (named !== null || !response.ok || isMarkup !== (path === PAGE)) return named ?? "";
  if (isMarkup) return /name="tarkel-build" content="(\w+)"/.exec(await response.clone().text())?.[1] ?? "";
  const record = await fetch("/build.json", { cache: "no-cache", priority: "low" });
  return asText(asRecord(await record.json()).build);
}

/** A file is kept under the address by which the page asks for it: only then does the browser find its compiled code. */
function addressOf(path: string): string {
  return path === PAGE || path.endsWith(".woff2") ? path : versioned(path);
}

function kept(path: string): Promise<Response | undefined> {
  return caches.match(addressOf(path), { cacheName, ignoreVary: true }).catch(() => undefined);
}

/**
 * Always the answer as it came: beside a response that was put together anew the browser keeps no compiled code, and
 * would compile the script at every start.
 */
async function put(path: string, response: Response): Promise<void> {
  await (await caches.open(cacheName)).put(addressOf(path), response);
}

/** One file at a time and under the page's own address for it, so that what the page has loaded costs only a 304. */
async function keep(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    if (await kept(path)) continue;
    const response = await fetch(addressOf(path), { cache: "no-cache", redirect: "error", priority: "low" });
    if (!response.ok || (await buildOf(response, path)) !== build)
      throw new Error(`service worker: ${path} is not of build ${build}`);
    await put(path, response);
  }
}

/** Also what was opened under an earlier build: it must still open without a network after an update. */
async function keepOpened(): Promise<void> {
  const wanted = (await openedFiles()).flatMap((path) => companions[path] ?? path);
  await keep(onDemand.filter((path) => wanted.includes(path)));
}

const alwaysWanted = [...files.filter((path) => !onDemand.includes(path)), ...alwaysKept, PAGE];

/** What is stored here, the browser compiles there and then, on this worker's thread: the next start only reads it back. */
async function install(): Promise<void> {
  await sleep(HEAD_START_MS);
  await keepOpened();
  await keep(alwaysWanted);
  await self.skipWaiting();
}

async function activate(): Promise<void> {
  // Nothing is missing unless the browser ended this worker after the installation.
  await keep(alwaysWanted).catch(() => undefined);
  const outdated = (await caches.keys()).filter((name) => name.startsWith(SHELL_CACHE_PREFIX) && name !== cacheName);
  await Promise.all(outdated.map((name) => caches.delete(name)));
  await self.clients.claim();
  // What was opened during the installation. Not awaited: the pages' requests stand still until the activation ends.
  keepOpened().catch(() => undefined);
}

/** A file that few people need is kept only once this device has asked for it. */
async function openFile({ request, clientId }: FetchEvent, path: string): Promise<Response> {
  const file = (await isOfThisBuild(clientId)) && (await kept(path));
  if (file) return file;
  const response = await fetch(request);
  if (onDemand.includes(path) && response.ok) {
    const copy = response.clone();
    const isOwn = (await buildOf(copy, path).catch(() => "")) === build;
    if (isOwn) await put(path, copy).catch(() => undefined);
  }
  return response;
}

async function isOfThisBuild(pageId: string): Promise<boolean> {
  if (!(await isOvertaken)) return true;
  return Boolean(await caches.match(`/${pageId}`, { cacheName: ownPagesName }).catch(() => undefined));
}

async function noteOwnPages(ids: readonly string[]): Promise<void> {
  const ownPages = await caches.open(ownPagesName);
  for (const id of ids) await ownPages.put(`/${id}`, new Response());
}

/** Awaited before the page gets its answer, and so before it asks for a file. */
async function notePage(response: Response, pageId: string | undefined): Promise<void> {
  const [wasOvertaken, pageBuild] = [await isOvertaken, await buildOf(response, PAGE)];
  if (pageBuild === build) {
    if (wasOvertaken && pageId) await noteOwnPages([pageId]);
  } else if (response.ok && pageBuild && !wasOvertaken) {
    isOvertaken = Promise.resolve(true);
    const openPages = self.clients.matchAll({ type: "window" });
    const noted = openPages.then((pages) => noteOwnPages(pages.map(({ id }) => id)));
    // Otherwise the next start of this worker would hand its files to the new page.
    await noted.catch(() => caches.delete(cacheName));
    // In a browser that does not tell which page it opens, the kept one would run with the other build's files.
    if (!pageId) await caches.delete(cacheName);
  }
}

/** The server decides (it may lead to the sign-in); the kept page stands in when the server is silent or sick. */
async function openPage({ request, resultingClientId }: FetchEvent): Promise<Response> {
  const asked = fetch(request);
  const early = await waitAtMost(asked, PAGE_PATIENCE_MS).catch(() => undefined);
  const isSick = !early || early.status >= 500 || SICK.includes(early.status);
  const response = isSick ? ((await kept(PAGE)) ?? (await asked)) : early;
  // A storage that refuses the note mostly cannot be read either, and the person must get the page in any case.
  await notePage(response, resultingClientId).catch(() => undefined);
  return response;
}

async function warmUp(wanted: readonly string[], cursor: number): Promise<BatchReply> {
  const batch = wanted.slice(cursor, cursor + WARM_UP_BATCH_SIZE);
  const ok = await keep(batch).then(
    () => true,
    () => false,
  );
  const [total, nextCursor] = [wanted.length, ok ? cursor + batch.length : cursor];
  return { type: WARM_UP_BATCH, cacheName, ok, total, nextCursor, done: ok && nextCursor === total };
}

async function tellPagesToSend(): Promise<void> {
  const pages = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  for (const page of pages) page.postMessage({ type: FLUSH_OUTBOX });
}

self.addEventListener("message", (event) => {
  const { type, cursor, isCabinet } = asRecord(event.data);
  const [port] = event.ports;
  if (type !== WARM_UP_BATCH || !isCount(cursor) || !port) return;
  event.waitUntil(warmUp(isCabinet ? forCabinet : screenFiles, cursor).then((reply) => port.postMessage(reply)));
});
self.addEventListener("sync", (event) => event.tag === OUTBOX_SYNC_TAG && event.waitUntil(tellPagesToSend()));
self.addEventListener("install", (event) => {
  // The data never come from here, so a page need not wait for this worker. Chromium still asks it about a worker's reads.
  event.addRoutes?.({ condition: { urlPattern: { pathname: "/api/*" } }, source: "network" }).catch(() => undefined);
  event.waitUntil(install());
});
self.addEventListener("activate", (event) => event.waitUntil(activate()));
self.addEventListener("fetch", (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== "GET" || origin !== location.origin) return;
  const forSignInPage = /^\/(login|account\/)/.test(request.referrer.slice(origin.length));

  if (request.mode === "navigate" && pathname === PAGE) {
    event.respondWith(openPage(event));
  } else if (files.includes(pathname) && !forSignInPage) {
    event.respondWith(openFile(event, pathname));
  } else if (pathname === "/native-shell.js") {
    event.respondWith(Promise.resolve(new Response("", { headers: { "Content-Type": "text/javascript" } })));
  }
});
answerPushes();
