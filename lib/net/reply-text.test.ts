import { expect, test } from "vitest";
import { takeText, wholeReply } from "./reply-text";

test("a reply that repeats the last is read as it is, and one as long with another sum is not taken for it", async () => {
  const texts = ["", "1", "2", "500 ₽", "700 ₽", "500 ₽", "500 р", "1234", "1235", '{"sum":12340}', '{"sum":12345}'];
  for (const text of [...texts, ...texts.toReversed()]) {
    const reply = await wholeReply(new Response(text, { status: 201, headers: { "X-Kept": "1" } }));
    expect([reply.status, reply.headers.get("X-Kept"), await takeText(reply)]).toEqual([201, "1", text]);
    // Some readers do without the shared text.
    expect([await reply.clone().text(), await reply.text()]).toEqual([text, text]);
  }
});
