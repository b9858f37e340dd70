/*
 * Asks the browser's own methods for a set of answers, deletes those methods, loads the
 * replacements and expects the same answers again. The browser is thus the reference, and no
 * expected values are written down here. It has to have everything in YOUNG itself.
 */
import { expect, onTestFinished, test } from "vitest";

const YOUNG: readonly (readonly [owner: object, names: readonly string[]])[] = [
  [Array.prototype, ["toSorted", "toReversed", "toSpliced", "with"]],
  [AbortSignal, ["any", "timeout"]],
  [URL, ["canParse", "parse"]],
  [Response, ["json"]],
  [Element.prototype, ["ariaBusy", "ariaValueNow", "role"]],
];

async function answers(): Promise<unknown> {
  // Returned with the results, so a replacement that sorted or spliced in place would show.
  const list = [3, 1, 2];
  const [one, other] = [new AbortController(), new AbortController()];
  const either = AbortSignal.any([one.signal, other.signal]);
  other.abort("left");
  // Only the name of its reason is compared, for the wording of the message may differ.
  const late = AbortSignal.timeout(1);
  await new Promise((resolve) => late.addEventListener("abort", resolve));
  const reply = Response.json({ ok: true }, { status: 201, headers: { "X-Kept": "1" } });
  const bar = document.createElement("progress");
  Object.assign(bar, { ariaBusy: "true", ariaValueNow: 3, role: "tab" });
  // Read now, because clearing ariaBusy below changes the same element.
  const heard = [bar.outerHTML, bar.ariaBusy, bar.ariaValueNow, bar.role];
  bar.ariaBusy = null;
  return [
    [list.toSorted(), list.toSorted((a, b) => b - a), list.toReversed(), list.toSpliced(1, 1, 7, 8), list.with(-1, 9)],
    [list, either.aborted, either.reason, AbortSignal.any([one.signal]).aborted, AbortSignal.any([either]).reason],
    [late.reason.name, URL.canParse("https://a.b/c"), URL.canParse("/c"), URL.canParse("/c", "https://a.b")],
    [URL.parse("/c", "https://a.b")?.href, URL.parse("/c")],
    [reply.status, [...reply.headers], await reply.json()],
    [heard, bar.outerHTML, bar.ariaBusy],
  ];
}

test("what an older browser lacks does the same as what a younger one has", async () => {
  const expected = await answers();
  for (const [owner, names] of YOUNG) {
    for (const name of names) {
      const own = Object.getOwnPropertyDescriptor(owner, name) ?? {};
      // Registered before the deletion, so the browser's own method comes back even when the test
      // fails.
      onTestFinished(() => void Object.defineProperty(owner, name, own));
      Reflect.deleteProperty(owner, name);
    }
  }
  // Imported only here, since the module fills gaps as it loads and would find none before the
  // deletions.
  await import("./older-browsers");
  expect(await answers()).toEqual(expected);
});
