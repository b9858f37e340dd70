// The page notes which late scripts this device uses, and the service worker reads the notes: a file may be loaded
// before any worker is there to see it. They are kept as empty answers in a cache, which both can reach.

const NOTES = "tarkel-opened";

export function noteOpened(path: string): void {
  // A page that is not served securely has no caches, and no worker either.
  globalThis.caches
    ?.open(NOTES)
    .then((notes) => notes.put(path, new Response()))
    .catch(() => undefined);
}

export async function openedFiles(): Promise<string[]> {
  const notes = await (await caches.open(NOTES)).keys();
  return notes.map(({ url }) => new URL(url).pathname);
}
