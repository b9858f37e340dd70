/*
 * Runs replies through wholeReply and takeText, checking both the text that comes out and how
 * often TextDecoder really ran. The spy sits on the prototype, so it also counts calls of the
 * decoder that the module made at import. The replies kept there outlive a test.
 */
import { expect, test, vi } from "vitest";
import { bytesOf, takeText, wholeReply } from "./reply-text";

test("a reply that repeats the last is read as it is, and one as long with another sum is not taken for it", async () => {
  // "500 ₽" and "700 ₽" are both 7 bytes, so they compete for one place. The two sums in JSON
  // differ at byte 11, the last of a four-byte word. Going back over the list makes its last text
  // come twice running.
  const texts = ["", "1", "2", "500 ₽", "700 ₽", "500 ₽", "500 р", "1234", "1235", '{"sum":12340}', '{"sum":12345}'];
  for (const text of [...texts, ...texts.toReversed()]) {
    const reply = await wholeReply(new Response(text, { status: 201, headers: { "X-Kept": "1" } }));
    expect([reply.status, reply.headers.get("X-Kept"), await takeText(reply)]).toEqual([201, "1", text]);
    expect([bytesOf(text), bytesOf(`${text}₽`)]).toEqual([
      (await reply.clone().arrayBuffer()).byteLength,
      bytesOf(text) + 3,
    ]);
    // Some readers do without the shared text.
    expect([await reply.clone().text(), await reply.text()]).toEqual([text, text]);
  }
});

test("a reply that differs from the last in its sync time alone is not decoded again", async () => {
  const reply = (sum: string, time: string, more = "") =>
    `{"город":"${sum}","syncedAt":"2026-07-14T09:${time}Z"${more}}`;
  const decode = vi.spyOn(TextDecoder.prototype, "decode");
  const read = async (text: string) => takeText(await wholeReply(new Response(text)));
  for (const [before, after, isKnown] of [
    [reply("1", "05:00.123"), reply("1", "16:47.990"), true],
    [reply("2", "05:00.123", ',"b":1'), reply("2", "16:47.990", ',"b":2'), false],
    [reply("3", "05:00.1"), reply("4", "05:00.1"), false],
    [reply("5", "05:00.1", ',"at":"05:00"'), reply("5", "05:00.1", ',"at":"05:01"'), false],
  ] as const) {
    await read(before);
    decode.mockClear();
    // A known reply gives the earlier text, with its old sync time.
    expect(await read(after)).toBe(isKnown ? before : after);
    expect(decode).toHaveBeenCalledTimes(isKnown ? 0 : 1);
  }
});

test("a tick's dozen replies are decoded once, whatever else comes between two ticks", async () => {
  const decode = vi.spyOn(TextDecoder.prototype, "decode");
  const read = async (text: string) => takeText(await wholeReply(new Response(text)));
  const tick = async () => {
    for (let size = 1; size <= 12; size++) await read("x".repeat(1000 + size));
  };
  await tick();
  decode.mockClear();
  // Each tick puts its twelve sizes last again, so the one-off sizes are dropped before them.
  for (let other = 1; other <= 20; other++) {
    await read("x".repeat(2000 + other));
    await tick();
  }
  expect(decode).toHaveBeenCalledTimes(20);
});
